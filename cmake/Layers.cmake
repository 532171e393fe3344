# One target for each folder under src/.
#
#   hvn_layer(kit_vault USES kit_host kit_calc kit_fault LIBS ZLIB::ZLIB)
#
# USES   the layers whose headers this folder may include; tools/check_layers.sh holds it to them
# LIBS   installed libraries
# TESTS  what only the tests need besides: layers and libraries
#
# The sources are all *.cpp of the folder. The files of tests/<same folder> become the program
# test_<target>, which runs as one test of the same name.

set_property(GLOBAL PROPERTY HVN_LAYER_LINES "")

function(hvn_layer name)
    cmake_parse_arguments(arg "" "" "USES;LIBS;TESTS" ${ARGN})
    file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
    string(REPLACE ";" " " uses "${arg_USES}")
    set_property(GLOBAL APPEND PROPERTY HVN_LAYER_LINES "${name} ${folder} ${uses}")

    file(GLOB sources CONFIGURE_DEPENDS *.cpp)
    if(sources)
        add_library(${name} STATIC ${sources})
        target_precompile_headers(${name} REUSE_FROM hvn_pch)
        target_link_libraries(${name} PUBLIC ${arg_USES} ${arg_LIBS})
    else()
        add_library(${name} INTERFACE)
        target_link_libraries(${name} INTERFACE ${arg_USES} ${arg_LIBS})
    endif()

    file(GLOB tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
    if(tests)
        add_executable(test_${name} ${tests})
        target_precompile_headers(test_${name} REUSE_FROM hvn_pch)
        target_link_libraries(test_${name} PRIVATE ${name} ${arg_TESTS} GTest::gtest_main)
        target_compile_definitions(test_${name} PRIVATE HVN_TEST_DATA="${CMAKE_SOURCE_DIR}/tests/data")
        add_test(NAME ${name} COMMAND test_${name} --gtest_brief=1)
        set_tests_properties(${name} PROPERTIES TIMEOUT 300)
    endif()
endfunction()

# A program of bench/: built and run by hand, see docs/building.md.
function(hvn_bench name)
    cmake_parse_arguments(arg "" "" "USES" ${ARGN})
    add_executable(bench_${name} EXCLUDE_FROM_ALL ${name}.cpp)
    target_precompile_headers(bench_${name} REUSE_FROM hvn_pch)
    target_link_libraries(bench_${name} PRIVATE ${arg_USES} benchmark::benchmark_main)
    target_compile_definitions(bench_${name} PRIVATE HVN_TEST_DATA="${CMAKE_SOURCE_DIR}/tests/data")
    add_dependencies(bench bench_${name})
endfunction()

# Called last: the table that the layer check reads.
function(hvn_write_layer_table)
    get_property(lines GLOBAL PROPERTY HVN_LAYER_LINES)
    string(REPLACE ";" "\n" text "${lines}")
    file(GENERATE OUTPUT ${CMAKE_BINARY_DIR}/layers.txt CONTENT "${text}\n")
endfunction()
