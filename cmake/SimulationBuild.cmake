# cmake -D ROOT=<source folder> -D OUT=<file> -P SimulationBuild.cmake
# One line that changes with the sources of the simulation. Machines compare it before they play together.
file(GLOB_RECURSE sources ${ROOT}/src/kits/world/*.cpp ${ROOT}/src/kits/world/*.h ${ROOT}/src/kits/pack/*.cpp
    ${ROOT}/src/kits/pack/*.h ${ROOT}/src/mods/*.cpp ${ROOT}/src/mods/*.h)
list(SORT sources)
set(hashes "")
foreach(source ${sources})
    file(SHA256 ${source} hash)
    string(APPEND hashes ${hash})
endforeach()
string(SHA256 hash "${hashes}")
file(WRITE ${OUT} "simulation ${hash}\n")
