# Sources of one area can be compiled together, up to thirty at a time: what all of them include is then read once, and a first
# build is quicker. A change to one of them takes longer, so who changes a lot turns it off:
#     cmake --preset release -DLARGE_UNITS=OFF
option(LARGE_UNITS "compile the sources of an area together" OFF)

function(in_large_units result)  # ... the full names of sources: puts what is to be compiled instead into `result`
    list(TRANSFORM ARGN REPLACE "^${PROJECT_SOURCE_DIR}/" "")
    execute_process(COMMAND cmake/group_sources ${ARGN} WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
        OUTPUT_VARIABLE groups OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
    string(REPLACE "\n" ";" groups "${groups}")
    set(units "")
    foreach(group ${groups})
        string(REGEX MATCH "[^ ]+\\.cpp" first ${group})
        set(unit ${PROJECT_BINARY_DIR}/units/${first})
        string(REPLACE " " "\"\n#include \"" text ${group})
        file(CONFIGURE OUTPUT ${unit} CONTENT "#include \"${text}\"\n" @ONLY)  # leaves an equal file as it is
        list(APPEND units ${unit})
    endforeach()
    set(${result} ${units} PARENT_SCOPE)
endfunction()

function(compiled_together target)  # ... its sources
    set(sources ${ARGN})
    if(LARGE_UNITS)
        in_large_units(sources ${sources})
        set(launcher ${PROJECT_SOURCE_DIR}/cmake/compile_unit ${CMAKE_CXX_COMPILER_LAUNCHER})
        set_target_properties(${target} PROPERTIES CXX_COMPILER_LAUNCHER "${launcher}")
    endif()
    target_sources(${target} PRIVATE ${sources})
endfunction()
