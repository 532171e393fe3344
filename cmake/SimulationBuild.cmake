# cmake -D ROOT=<source folder> -D OUT=<file> -P SimulationBuild.cmake
# One line that changes with the sources of the simulation. Machines compare it before they play together.
include(${CMAKE_CURRENT_LIST_DIR}/SimulationSources.cmake)
list(TRANSFORM simulation_sources PREPEND ${ROOT}/src/)
file(GLOB_RECURSE sources ${simulation_sources})
list(FILTER sources EXCLUDE REGEX "CMakeLists")
list(SORT sources)
set(hashes "")
foreach(source ${sources})
    file(SHA256 ${source} hash)
    string(APPEND hashes ${hash})
endforeach()
string(SHA256 hash "${hashes}")
file(WRITE ${OUT} "simulation ${hash}\n")
