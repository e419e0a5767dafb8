# A file belongs to a target by its folder and its name: NAME_test.cpp is a test of the source beside
# it, NAME_testing.cpp help for tests, NAME_fuzz.cpp a fuzz target; all else in a folder is part of
# what the folder builds. With .linux.cpp or .windows.cpp for .cpp it is built for that system alone.

if(WIN32)
  set(other_system linux)
else()
  set(other_system windows)
endif()

function(files_below result pattern)
  list(TRANSFORM ARGN APPEND /${pattern} OUTPUT_VARIABLE patterns)
  file(GLOB_RECURSE found CONFIGURE_DEPENDS ${patterns})
  list(FILTER found EXCLUDE REGEX "\\.${other_system}\\.cpp$")
  set(${result} ${found} PARENT_SCOPE)
endfunction()

function(sources_below result)
  files_below(found *.cpp ${ARGN})
  list(FILTER found EXCLUDE REGEX
    "(_test|_testing|_fuzz|/fuzz_main|/fuzz_seeds)(\\.[a-z]+)?\\.cpp$|/test_hosts/|/training/")
  set(${result} ${found} PARENT_SCOPE)
endfunction()

# The files below some folders that include a header of Linux or of a yardstick, themselves or through
# others. The header of such a NAME_testing.cpp is one of them.
function(files_needing_linux result)
  files_below(left *.h ${ARGN})
  files_below(tests *_test.cpp ${ARGN})
  files_below(help *_testing.cpp ${ARGN})
  files_below(fuzz_targets *_fuzz.cpp ${ARGN})
  list(APPEND left ${tests} ${help} ${fuzz_targets})
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${tests} ${help} ${fuzz_targets})

  set(found "")
  set(wanted "<(jpeglib.h|libdv/|sndfile.h|dlfcn.h|unistd.h|sys/)")
  while(wanted)
    set(headers "")
    foreach(file ${left})
      file(STRINGS ${file} includes_one REGEX "^#include (${wanted})")
      if(includes_one)
        list(APPEND found ${file})
        string(REGEX REPLACE "_testing\\.cpp$" "_testing.h" header ${file})
        file(RELATIVE_PATH header ${CMAKE_SOURCE_DIR} ${header})
        list(APPEND headers "\"${header}\"")
      endif()
    endforeach()
    list(REMOVE_ITEM left ${found})
    list(JOIN headers "|" wanted)
  endwhile()
  set(${result} ${found} PARENT_SCOPE)
endfunction()
