# Numbers may repeat under other types, but not under one: joining then stops, and names both places.
set(ROOT ${CMAKE_CURRENT_BINARY_DIR}/resources_of_one_number)
file(WRITE ${ROOT}/a.lmr "strings 16 \"[;\"\nmenu 16\n# menu 16\ndialog 16 9 9 \"\"\n")
file(WRITE ${ROOT}/b.lmr "items 'dito' 16\nitems 'DITL' 0x10")
execute_process(ERROR_VARIABLE told
  COMMAND ${CMAKE_COMMAND} -D OUTPUT=${ROOT}/joined -D ROOT=${ROOT}
    "-DINPUTS=${ROOT}/a.lmr;${ROOT}/b.lmr" -P ${CMAKE_CURRENT_LIST_DIR}/join_resources.cmake)
if(NOT told MATCHES "b.lmr:2: 'DITL' 16 exists already, in a.lmr:4")
  message(FATAL_ERROR "Joining told: ${told}")
endif()
