# Installs the build to a folder of its own, and builds and runs the host example there, as a user would: against the
# installed package, and (up to linking) with the sources as a part of the host. Its program stands in the README.
set(package ${BUILD}/package)
file(REMOVE_RECURSE ${package})

function(run)
  execute_process(COMMAND ${ARGN} RESULT_VARIABLE status OUTPUT_VARIABLE output ERROR_VARIABLE output)
  if(NOT status EQUAL 0)
    message(FATAL_ERROR "${ARGN}\n${output}")
  endif()
  set(output "${output}" PARENT_SCOPE)
endfunction()

set(host ${CMAKE_COMMAND} -G Ninja -S ${SOURCE}/examples/host "-DCMAKE_CXX_FLAGS=${FLAGS}")
run(${CMAKE_COMMAND} --install ${BUILD} --prefix ${package}/installed)
run(${host} -B ${package}/host -DCMAKE_PREFIX_PATH=${package}/installed)
run(${CMAKE_COMMAND} --build ${package}/host)
run(${package}/host/host)
if(NOT output STREQUAL "2 faces and 7 edges\n")
  message(FATAL_ERROR "The host says: ${output}")
endif()

# Every family of operators can be used by itself.
file(GLOB families ${SOURCE}/library/include/Quillon*.h)
foreach(family ${families})
  get_filename_component(name ${family} NAME)
  file(WRITE ${package}/family.cpp "#include \"${name}\"\n")
  run(${CXX} -std=c++20 -fsyntax-only -I${package}/installed/include/quillon ${package}/family.cpp)
endforeach()

run(${host} -B ${package}/embedded -DQUILLON_SOURCE=${SOURCE})
run(${CMAKE_COMMAND} --build ${package}/embedded --target CMakeFiles/host.dir/host.cpp.o)

file(READ ${SOURCE}/README.md readme)
file(READ ${SOURCE}/examples/host/host.cpp program)
string(FIND "${readme}" "${program}" place)
if(place EQUAL -1)
  message(FATAL_ERROR "The example in the README is not examples/host/host.cpp.")
endif()
