# Half of the compile time goes into reading the standard library, so its headers are precompiled. Only
# headers that never change belong here. Source files must still include all headers that they use.
set(standard_headers
    algorithm any array atomic bit charconv chrono cmath compare concepts condition_variable coroutine cstddef cstdint cstdlib
    cstring deque exception expected filesystem functional initializer_list iterator limits map memory mutex numbers numeric
    optional ranges set span string string_view thread tuple type_traits typeindex typeinfo unordered_map utility variant
    vector fmt/format.h)

# The precompiled file needs the same options as all files that use it. Without a time stamp in it, a compiler
# cache can store it.
add_compile_options(-pthread "SHELL:-Xclang -fno-pch-timestamp")

# By default, CMake would also pass the header's full path, and checkouts in different folders couldn't share
# a compiler cache.
set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -Xclang -include-pch -Xclang <PCH_FILE>)

# Creates a target that others can use in `target_precompile_headers(... REUSE_FROM name)`.
function(precompiled name)
    set(headers ${standard_headers} ${ARGN})
    list(TRANSFORM headers REPLACE "(.+)" "<\\1>")
    file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/nothing.cpp CONTENT "")
    add_library(${name} OBJECT ${PROJECT_BINARY_DIR}/nothing.cpp)
    target_precompile_headers(${name} PRIVATE ${headers})
    # The precompiled file contains its folder's path. The compiler cache compares this text instead of that
    # file, so that all checkouts can share results.
    file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.pch.sum
        CONTENT "${headers} ${CMAKE_CXX_COMPILER_VERSION} ${CMAKE_BUILD_TYPE} ${CMAKE_CXX_FLAGS_RELEASE} ${SANITIZE}" @ONLY)
endfunction()

precompiled(standard_headers)
