# One target for each folder under src/.
#
#   hvn_layer(kit_vault USES kit_host kit_calc kit_fault LIBS ZLIB::ZLIB)
#
# USES     the layers whose headers this folder may include; tools/check_layers.sh holds it to them
# LIBS     installed libraries
# TESTS    what only the tests need besides: layers and libraries
# BATCHES  into how many translation units the sources are put together (3); 0 compiles each file by itself
# EXCEPT   files to leave out, in folders with BATCHES 0
# ROOMS    subfolders that belong to this layer, because they and the rest know each other
# SHARDS   in how many processes the tests run side by side (1), for slow ones
#
# The sources are all *.cpp of the folder and its rooms. The files of tests/<same folder> become the program
# test_<target>, which runs as one test of the same name.

set_property(GLOBAL PROPERTY HVN_LAYER_LINES "")

# With 1, each folder is one translation unit: two equal names in anonymous namespaces, which elsewhere collide only
# when their files happen to share a batch, never build. The target `libraries` is enough to see it.
set(HVN_BATCHES "" CACHE STRING "Batches of every layer that has any, in place of its own number")
if(NOT HVN_BATCHES MATCHES "^([1-9][0-9]*)?$")
    message(FATAL_ERROR "HVN_BATCHES must be 1 or more, or empty for each layer's own number")
endif()
add_custom_target(libraries)

# Sets `result` to the files to compile for the *.cpp of the current folder and of the rooms that follow.
# A file's batch follows from its name alone, so a new file never brings two old ones together.
# Names in anonymous namespaces must differ in a folder.
function(hvn_batch_sources result batches)
    list(TRANSFORM ARGN APPEND /*.cpp OUTPUT_VARIABLE rooms)
    file(GLOB sources CONFIGURE_DEPENDS *.cpp ${rooms})
    if(batches EQUAL 0)
        set(${result} ${sources} PARENT_SCOPE)
        return()
    endif()
    set(files "")
    foreach(source ${sources})
        file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR}/src ${source})
        cmake_path(GET source FILENAME name)
        string(MD5 hash ${name})
        string(SUBSTRING ${hash} 0 4 hash)
        math(EXPR batch "0x${hash} % ${batches}")
        string(APPEND text_${batch} "#include \"${path}\"\n")
        list(APPEND used ${batch})
    endforeach()
    list(REMOVE_DUPLICATES used)
    foreach(batch ${used})
        file(CONFIGURE OUTPUT batch${batch}.cpp CONTENT "${text_${batch}}")
        list(APPEND files ${CMAKE_CURRENT_BINARY_DIR}/batch${batch}.cpp)
    endforeach()
    set(${result} ${files} PARENT_SCOPE)
endfunction()

# The program test_<name> from the files of tests/<folder>, if there are any. Those that play the demo game need
# the target `demo_data` to run, not to compile.
function(hvn_test name folder)
    if(HVN_SERVICE_ONLY)
        return()
    endif()
    cmake_parse_arguments(test "" "SHARDS" "" ${ARGN})
    file(GLOB tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
    if(tests)
        add_executable(test_${name} ${tests})
        target_precompile_headers(test_${name} REUSE_FROM hvn_test_pch)
        target_compile_options(test_${name} PRIVATE ${HVN_TEST_OPTIONS})
        target_link_libraries(test_${name} PRIVATE ${test_UNPARSED_ARGUMENTS} hvn_test_support GTest::gtest_main)
        set_target_properties(test_${name} PROPERTIES HVN_IS_TEST ON)
        if(NOT test_SHARDS)
            set(test_SHARDS 1)
        endif()
        foreach(shard RANGE 1 ${test_SHARDS})
            set(test ${name})
            if(test_SHARDS GREATER 1)
                set(test ${name}_${shard})
            endif()
            math(EXPR index "${shard} - 1")
            add_test(NAME ${test} COMMAND test_${name} --gtest_brief=1)
            set_tests_properties(${test} PROPERTIES TIMEOUT 600 COST ${test_SHARDS}
                ENVIRONMENT "GTEST_TOTAL_SHARDS=${test_SHARDS};GTEST_SHARD_INDEX=${index}")
        endforeach()
    endif()
endfunction()

function(hvn_layer name)
    cmake_parse_arguments(arg "" "BATCHES;SHARDS" "USES;LIBS;TESTS;ROOMS;EXCEPT" ${ARGN})
    file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
    string(REPLACE ";" " " uses "${arg_USES}")
    set_property(GLOBAL APPEND PROPERTY HVN_LAYER_LINES "${name} ${folder} ${uses}")

    if(NOT DEFINED arg_BATCHES)
        set(arg_BATCHES 3)
    endif()
    if(HVN_BATCHES AND NOT arg_BATCHES EQUAL 0)
        set(arg_BATCHES ${HVN_BATCHES})
    endif()
    hvn_batch_sources(sources ${arg_BATCHES} ${arg_ROOMS})
    list(TRANSFORM arg_EXCEPT PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/)
    list(REMOVE_ITEM sources ${arg_EXCEPT})
    if(sources)
        add_library(${name} STATIC ${sources})
        target_precompile_headers(${name} REUSE_FROM hvn_pch)
        target_link_libraries(${name} PUBLIC ${arg_USES} ${arg_LIBS})
        add_dependencies(libraries ${name})
    else()
        add_library(${name} INTERFACE)
        target_link_libraries(${name} INTERFACE ${arg_USES} ${arg_LIBS})
    endif()
    hvn_test(${name} ${folder} ${name} ${arg_TESTS} SHARDS ${arg_SHARDS})
endfunction()

# A program of bench/: built and run by hand, see docs/building.md.
function(hvn_bench name)
    cmake_parse_arguments(arg "" "" "USES" ${ARGN})
    add_executable(bench_${name} EXCLUDE_FROM_ALL ${name}.cpp)
    target_precompile_headers(bench_${name} REUSE_FROM hvn_pch)
    target_link_libraries(bench_${name} PRIVATE ${arg_USES} hvn_test_support benchmark::benchmark_main)
    set_target_properties(bench_${name} PROPERTIES HVN_IS_TEST ON)
    add_dependencies(bench bench_${name})
endfunction()

# Called last: the table that the layer check reads.
function(hvn_write_layer_table)
    get_property(lines GLOBAL PROPERTY HVN_LAYER_LINES)
    string(REPLACE ";" "\n" text "${lines}")
    file(GENERATE OUTPUT ${CMAKE_BINARY_DIR}/layers.txt CONTENT "${text}\n")
endfunction()
