# Code in which races or pictures spend their time is optimised with a profile and for newer processors. This
# makes a race of eight trucks a tenth faster, half of it by each of the two. The results stay exactly the
# same.
set(hot_options "")
set(hot_headers standard_headers)

# cmake/profile.tar.xz tells how often each part of the code runs. With it, the compiler inlines what runs
# often, and keeps the rest small. `tools/profile` creates it again. A function that has changed since is
# compiled without it.
set(PROFILE "use" CACHE STRING "use, make (programs count, and write it down when they end), or nothing")
if(SANITIZE OR CMAKE_CXX_FLAGS MATCHES "coverage")
    return()
endif()

# For functions that only one source file can see, the profile also contains that file's name. Here all files
# get the same name, since otherwise the profile would depend on which files are compiled together.
set(names "SHELL:-Xclang -main-file-name -Xclang source")
if(PROFILE STREQUAL "make")
    set(hot_options -fprofile-instr-generate ${names})
    add_link_options(-fprofile-instr-generate)
    return()
endif()
# Older compilers can't read the profile.
if(PROFILE STREQUAL "use" AND CMAKE_CXX_COMPILER_ID STREQUAL "Clang" AND CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 19)
    set(packed ${PROJECT_SOURCE_DIR}/cmake/profile.tar.xz)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${packed})
    # The file's name contains a hash, so everything is compiled again after the profile has changed. It
    # doesn't contain the checkout's path, so that all checkouts can share a compiler cache.
    file(SHA256 ${packed} sum)
    string(SUBSTRING ${sum} 0 12 sum)
    file(ARCHIVE_EXTRACT INPUT ${packed} DESTINATION ${PROJECT_BINARY_DIR}/profile/${sum})
    set(hot_options -fprofile-instr-use=profile/${sum}/counts ${names} -Wno-profile-instr-out-of-date -Wno-profile-instr-unprofiled)
endif()

include(CheckCXXSourceRuns)
check_cxx_source_runs("int main() { return !__builtin_cpu_supports(\"x86-64-v3\"); }" HAS_NEWER_PROCESSOR)
if(HAS_NEWER_PROCESSOR)
    list(APPEND hot_options -march=x86-64-v3)
    # Precompiled separately, since the compiler refuses headers that were precompiled for other processors.
    set(hot_headers hot_headers)
    precompiled(hot_headers)
    target_compile_options(hot_headers PRIVATE -march=x86-64-v3)
endif()
