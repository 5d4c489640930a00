# Sources of one area can be compiled together, up to thirty at a time. Common headers are then read only
# once, which makes the first build faster. But changing a single file takes longer, so developers turn this
# off:
#     cmake --preset release -DLARGE_UNITS=OFF
option(LARGE_UNITS "compile the sources of an area together" OFF)

function(in_large_units result folder)  # ... the full names of sources. Puts the files to compile instead into `result`
    list(TRANSFORM ARGN REPLACE "^${PROJECT_SOURCE_DIR}/" "")
    execute_process(COMMAND cmake/group_sources ${ARGN} WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
        OUTPUT_VARIABLE groups OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
    string(REPLACE "\n" ";" groups "${groups}")
    set(units "")
    foreach(group ${groups})
        string(REGEX MATCH "[^ ]+\\.cpp" first ${group})
        cmake_path(SET unit NORMALIZE "${PROJECT_BINARY_DIR}/units/${folder}/${first}")
        string(REPLACE " " "\"\n#include \"" text ${group})
        # Doesn't touch the file if its content stays the same.
        file(CONFIGURE OUTPUT ${unit} CONTENT "#include \"${text}\"\n" @ONLY)
        list(APPEND units ${unit})
    endforeach()
    set(${result} ${units} PARENT_SCOPE)
endfunction()

# ... its sources, and UNITS_IN with a separate folder if other targets compile some of them as well.
function(compiled_together target)
    cmake_parse_arguments(PARSE_ARGV 1 its "" "UNITS_IN" "")
    set(sources ${its_UNPARSED_ARGUMENTS})
    if(LARGE_UNITS)
        in_large_units(sources "${its_UNITS_IN}" ${sources})
        set(launcher ${PROJECT_SOURCE_DIR}/cmake/compile_unit ${CMAKE_CXX_COMPILER_LAUNCHER})
        set_target_properties(${target} PROPERTIES CXX_COMPILER_LAUNCHER "${launcher}")
    endif()
    target_sources(${target} PRIVATE ${sources})
endfunction()
