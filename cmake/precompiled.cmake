# Half the time of a compiler run goes into reading the standard library, so it is read once. Only headers that never
# change belong here, and a source file still includes all that it uses.
set(standard_headers
    algorithm any array atomic bit charconv chrono cmath compare concepts condition_variable coroutine cstddef cstdint cstdlib
    cstring deque exception expected filesystem functional initializer_list iterator limits map memory mutex numbers numeric
    optional ranges set span string string_view thread tuple type_traits typeindex typeinfo unordered_map utility variant
    vector fmt/format.h)

# What is read once must be compiled like all that uses it. Without a time stamp, a compiler cache can keep it.
add_compile_options(-pthread "SHELL:-Xclang -fno-pch-timestamp")

# CMake would also name the header itself, by its full path: then no two checkouts could share what a compiler cache holds.
set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -Xclang -include-pch -Xclang <PCH_FILE>)

# Makes a target for others to name in `target_precompile_headers(... REUSE_FROM name)`.
function(precompiled name)
    set(headers ${standard_headers} ${ARGN})
    list(TRANSFORM headers REPLACE "(.+)" "<\\1>")
    file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/nothing.cpp CONTENT "")
    add_library(${name} OBJECT ${PROJECT_BINARY_DIR}/nothing.cpp)
    target_precompile_headers(${name} PRIVATE ${headers})
    # The precompiled file names its folder. For a compiler cache this text stands for it, so that all checkouts share one.
    file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.pch.sum
        CONTENT "${headers} ${CMAKE_CXX_COMPILER_VERSION} ${CMAKE_BUILD_TYPE} ${CMAKE_CXX_FLAGS_RELEASE} ${SANITIZE}" @ONLY)
endfunction()

precompiled(standard_headers)
