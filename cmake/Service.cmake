# The build of the online service alone: the folders that it is made of, without their tests.
link_libraries(Threads::Threads)
include_directories(cmake)
add_library(hvn_pch STATIC cmake/Precompiled.cpp)
target_precompile_headers(hvn_pch PRIVATE <Precompiled.h>)
include(cmake/Layers.cmake)
foreach(folder kits/fault kits/host kits/link kits/online tools/service)
    add_subdirectory(src/${folder})
endforeach()
