# An area is a folder for one subject. All its source files are compiled, so new files needn't be listed
# anywhere.
#
# Areas are object libraries. From static libraries, the linker would drop classes and start-up functions that
# no other code names, although they register themselves.
#
# LIGHT: the code in this area is never slow while somebody plays, so the compiler optimises it less, and
# needs a fifth less time.
# HOT: races or pictures spend much of their time in this area's code, see hot.cmake.
set(all_areas "" CACHE INTERNAL "in the order of their ranks")

function(area folder)
    cmake_parse_arguments(PARSE_ARGV 1 area "LIGHT;HOT" "" "USES")
    string(REPLACE "/" "_" name ${folder})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.cpp)
    if(NOT sources)
        return()
    endif()
    add_library(${name} OBJECT)
    compiled_together(${name} ${sources})
    target_link_libraries(${name} PUBLIC ${area_USES})
    if(area_HOT)
        target_compile_options(${name} PRIVATE ${hot_options})
        target_precompile_headers(${name} REUSE_FROM ${hot_headers})
    else()
        target_precompile_headers(${name} REUSE_FROM standard_headers)
    endif()
    if(area_LIGHT)
        target_compile_options(${name} PRIVATE -O1)
    endif()
    set(all_areas ${all_areas} ${name} CACHE INTERNAL "")
endfunction()

# Links a program with all areas, or with those up to a given one.
function(link_areas program)
    cmake_parse_arguments(PARSE_ARGV 1 link "" "UP_TO" "")
    foreach(name ${all_areas})
        target_link_libraries(${program} PRIVATE ${name})
        if(name STREQUAL link_UP_TO)
            break()
        endif()
    endforeach()
endfunction()
