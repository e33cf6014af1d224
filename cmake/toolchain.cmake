# Warnings, sanitizers, and the fast tools that happen to be installed.

add_compile_options(-Wall -Wextra -Wno-missing-field-initializers)
add_compile_definitions(QT_NO_CAST_FROM_BYTEARRAY QT_MESSAGELOGCONTEXT)

if(QUORBV_SANITIZE)
    add_compile_options(-fsanitize=${QUORBV_SANITIZE} -fno-omit-frame-pointer)
    add_link_options(-fsanitize=${QUORBV_SANITIZE})
    if(QUORBV_SANITIZE MATCHES thread AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
        add_compile_options(-Wno-tsan) # Asio's fences, which the sanitizer doesn't need
    endif()
endif()

find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    # Without this sloppiness ccache refuses every file that uses a precompiled header. With "depend" it compares files,
    # not what the preprocessor makes of them: that is faster, and a precompiled header would not fit a header in which
    # only a comment has changed.
    set(CMAKE_CXX_COMPILER_LAUNCHER
        ${CMAKE_COMMAND} -E env CCACHE_DEPEND=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
endif()

find_program(MOLD mold)
find_program(LLD ld.lld)
if(MOLD AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 12.1)
    add_link_options(-fuse-ld=mold)
elseif(LLD)
    add_link_options(-fuse-ld=lld)
endif()
