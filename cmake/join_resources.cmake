# Joins the resource texts that lie beside their owners into the library's one resource file. A line
# before each names where it came from, for messages.
#   cmake -D OUTPUT=FILE -D ROOT=FOLDER -D "INPUTS=a.lmr;b.lmr" -P join_resources.cmake
set(joined "")
foreach(input ${INPUTS})
  file(READ ${input} text)
  file(RELATIVE_PATH name ${ROOT} ${input})
  string(APPEND joined "file \"${name}\"\n${text}\n")
endforeach()
file(WRITE ${OUTPUT} "${joined}")
