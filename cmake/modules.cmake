# quorbv_module(name [OBJECT] [QT | WIDGETS] [FOLDERS ...] LIBS ...): adds a library with the sources of this folder and
# of its subfolders FOLDERS. New files are found automatically. QT and WIDGETS run moc and precompile the Qt headers,
# without or with those of Qt Widgets.
function(quorbv_module name)
    cmake_parse_arguments(ARG "OBJECT;QT;WIDGETS" "" "FOLDERS;LIBS" ${ARGN})
    set(patterns *.cpp *.h)
    foreach(folder ${ARG_FOLDERS})
        list(APPEND patterns ${folder}/*.cpp ${folder}/*.h)
    endforeach()
    file(GLOB sources CONFIGURE_DEPENDS ${patterns})
    if(ARG_OBJECT)
        add_library(${name} OBJECT ${sources})
    else()
        add_library(${name} STATIC ${sources})
    endif()
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC ${ARG_LIBS})
    quorbv_use_qt(${name} "${ARG_QT}" "${ARG_WIDGETS}")
endfunction()

# Puts a source of this target into one of 16 unity groups. They compile much faster than single files, where most of
# the time goes into common headers. The key selects the group, so a new source doesn't move the others.
function(quorbv_compile_together target source key)
    string(SHA1 hash ${key})
    string(SUBSTRING ${hash} 0 1 group)
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
    set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
endfunction()

# quorbv_test(name [QT] [THREADS] [SHARDS n] LIBS ...): adds a test program with the sources of this folder, run by
# ctest. SHARDS distributes its tests over n processes, so that a long one uses several cores. QT runs them inside a
# QApplication on the offscreen platform. THREADS marks tests that are worth running under the thread sanitizer: label
# "threads", built by the target threads_tests. The other tests with QT open windows, whose widgets own each other. They
# are for the address sanitizer: label "windows", target windows_tests.
function(quorbv_test name)
    cmake_parse_arguments(ARG "QT;THREADS" "SHARDS" "LIBS" ${ARGN})
    file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
    add_executable(${name} ${sources})
    target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR})
    target_link_libraries(${name} PRIVATE ${ARG_LIBS} GTest::gmock)
    if(ARG_QT)
        target_sources(${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests/support/qt_main.cpp)
        target_link_libraries(${name} PRIVATE Qt5::Test Qt5::Widgets)
        quorbv_use_qt(${name} OFF ON)
    else()
        target_link_libraries(${name} PRIVATE GTest::gtest_main)
    endif()
    if(ARG_THREADS)
        set(label threads)
    elseif(ARG_QT)
        set(label windows)
    endif()
    if(label)
        add_dependencies(${label}_tests ${name})
    endif()

    set(timeout 300)
    if(QUORBV_SANITIZE)
        set(timeout 900)
    endif()
    set(environment
        "TSAN_OPTIONS=suppressions='${PROJECT_SOURCE_DIR}/tests/tsan.supp'"
        "LSAN_OPTIONS=suppressions='${PROJECT_SOURCE_DIR}/tests/lsan.supp':print_suppressions=0"
        UBSAN_OPTIONS=halt_on_error=1:print_stacktrace=1) # or a test would print its error and pass
    set(entry ${name})
    if(NOT ARG_SHARDS)
        set(ARG_SHARDS 1)
    endif()
    foreach(shard RANGE 1 ${ARG_SHARDS})
        if(ARG_SHARDS GREATER 1)
            math(EXPR index "${shard} - 1")
            set(entry ${name}_${shard})
            set(share GTEST_TOTAL_SHARDS=${ARG_SHARDS} GTEST_SHARD_INDEX=${index})
        endif()
        add_test(NAME ${entry} COMMAND ${name})
        set_tests_properties(${entry} PROPERTIES TIMEOUT ${timeout} ENVIRONMENT "${environment};${share}" LABELS "${label}")
    endforeach()
endfunction()

function(quorbv_use_qt name core widgets)
    if(widgets)
        target_precompile_headers(${name} PRIVATE ${PROJECT_SOURCE_DIR}/cmake/qt_widgets_headers.h)
    elseif(core)
        target_precompile_headers(${name} PRIVATE ${PROJECT_SOURCE_DIR}/cmake/qt_headers.h)
    endif()
    if(core OR widgets)
        set_target_properties(${name} PROPERTIES AUTOMOC ON)
    endif()
endfunction()

# Adds those folders of the list that exist, in this order.
function(quorbv_add_folders)
    file(GLOB present CONFIGURE_DEPENDS */CMakeLists.txt) # so that a new folder is noticed
    foreach(folder ${ARGN})
        if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/CMakeLists.txt)
            add_subdirectory(${folder})
        endif()
    endforeach()
endfunction()
