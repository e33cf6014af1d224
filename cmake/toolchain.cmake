# Warnings, sanitizers, and a fast linker if one is installed.

add_compile_options(-Wall -Wextra -Wno-missing-field-initializers)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    add_compile_options(-Wno-dangling-reference) # it takes what a function finds for a part of the name to find
endif()
add_compile_definitions(QT_NO_CAST_FROM_BYTEARRAY QT_MESSAGELOGCONTEXT)

if(QUORBV_SANITIZE)
    add_compile_options(-fsanitize=${QUORBV_SANITIZE} -fno-omit-frame-pointer)
    add_link_options(-fsanitize=${QUORBV_SANITIZE})
    if(QUORBV_SANITIZE MATCHES thread AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
        add_compile_options(-Wno-tsan) # Asio's fences, which the sanitizer doesn't need
    endif()
endif()

find_program(MOLD mold)
find_program(LLD ld.lld)
if(MOLD AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 12.1)
    add_link_options(-fuse-ld=mold)
elseif(LLD)
    add_link_options(-fuse-ld=lld)
endif()
