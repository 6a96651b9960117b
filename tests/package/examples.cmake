# Each example runs and prints what its comment foretells.
file(GLOB sources ${SOURCE}/examples/*.cpp)
foreach(source ${sources})
  get_filename_component(name ${source} NAME_WE)
  execute_process(COMMAND ${BUILD}/examples/${name} WORKING_DIRECTORY ${BUILD}/examples
    RESULT_VARIABLE status OUTPUT_VARIABLE output ERROR_VARIABLE errors)
  file(STRINGS ${source} foretold REGEX "^// Prints: ")
  string(REPLACE "// Prints: " "" foretold "${foretold}")
  if(NOT status EQUAL 0 OR (foretold AND NOT output STREQUAL "${foretold}\n"))
    message(SEND_ERROR "${name} (${status}) says: ${output}${errors}")
  endif()
endforeach()
