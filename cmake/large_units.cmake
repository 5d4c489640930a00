# Sources of one area can be compiled together, up to thirty at a time: what all of them include is then read once, and a first
# build is quicker. A change to one of them takes longer, so who changes a lot turns it off:
#     cmake --preset release -DLARGE_UNITS=OFF
option(LARGE_UNITS "compile the sources of an area together" OFF)

function(in_large_units result folder)  # ... the full names of sources: puts what is to be compiled instead into `result`
    list(TRANSFORM ARGN REPLACE "^${PROJECT_SOURCE_DIR}/" "")
    execute_process(COMMAND cmake/group_sources ${ARGN} WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
        OUTPUT_VARIABLE groups OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
    string(REPLACE "\n" ";" groups "${groups}")
    set(units "")
    foreach(group ${groups})
        string(REGEX MATCH "[^ ]+\\.cpp" first ${group})
        cmake_path(SET unit NORMALIZE "${PROJECT_BINARY_DIR}/units/${folder}/${first}")
        string(REPLACE " " "\"\n#include \"" text ${group})
        file(CONFIGURE OUTPUT ${unit} CONTENT "#include \"${text}\"\n" @ONLY)  # leaves an equal file as it is
        list(APPEND units ${unit})
    endforeach()
    set(${result} ${units} PARENT_SCOPE)
endfunction()

function(compiled_together target)  # ... its sources, and UNITS_IN a folder of its own, if others compile some of them, too
    cmake_parse_arguments(PARSE_ARGV 1 its "" "UNITS_IN" "")
    set(sources ${its_UNPARSED_ARGUMENTS})
    if(LARGE_UNITS)
        in_large_units(sources "${its_UNITS_IN}" ${sources})
        set(launcher ${PROJECT_SOURCE_DIR}/cmake/compile_unit ${CMAKE_CXX_COMPILER_LAUNCHER})
        set_target_properties(${target} PROPERTIES CXX_COMPILER_LAUNCHER "${launcher}")
    endif()
    target_sources(${target} PRIVATE ${sources})
endfunction()
