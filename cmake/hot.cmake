# What a race or a picture spends its time with is compiled with more knowledge than the rest. Eight trucks race a tenth faster:
# half of that comes from the profile, half from the processor's newer instructions. The results are the same to the last bit.
set(hot_options "")
set(hot_headers standard_headers)

# cmake/profile.tar.xz says how often each part of the code runs. With it, the compiler inlines what is hot, and keeps the rest small.
# `tools/profile` writes it anew. A function that has changed since is compiled as if it weren't in there.
set(PROFILE "use" CACHE STRING "use, make (programs count, and write it down when they end), or nothing")
if(SANITIZE OR CMAKE_CXX_FLAGS MATCHES "coverage")
    return()
endif()

# Clang counts by a function's name, and by that of its source, too, if no other source sees it. Here, all sources have the same name:
# otherwise it would matter which ones are compiled together.
set(names "SHELL:-Xclang -main-file-name -Xclang source")
if(PROFILE STREQUAL "make")
    set(hot_options -fprofile-instr-generate ${names})
    add_link_options(-fprofile-instr-generate)
    return()
endif()
# Older compilers can't read it.
if(PROFILE STREQUAL "use" AND CMAKE_CXX_COMPILER_ID STREQUAL "Clang" AND CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 19)
    set(packed ${PROJECT_SOURCE_DIR}/cmake/profile.tar.xz)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${packed})
    # Another profile gets another name, so all is compiled again. And without the checkout's path, all can share a compiler cache.
    file(SHA256 ${packed} sum)
    string(SUBSTRING ${sum} 0 12 sum)
    file(ARCHIVE_EXTRACT INPUT ${packed} DESTINATION ${PROJECT_BINARY_DIR}/profile/${sum})
    set(hot_options -fprofile-instr-use=profile/${sum}/counts ${names} -Wno-profile-instr-out-of-date -Wno-profile-instr-unprofiled)
endif()

include(CheckCXXSourceRuns)
check_cxx_source_runs("int main() { return !__builtin_cpu_supports(\"x86-64-v3\"); }" HAS_NEWER_PROCESSOR)
if(HAS_NEWER_PROCESSOR)
    list(APPEND hot_options -march=x86-64-v3)
    set(hot_headers hot_headers)  # the compiler refuses those that were precompiled for any processor
    precompiled(hot_headers)
    target_compile_options(hot_headers PRIVATE -march=x86-64-v3)
endif()
