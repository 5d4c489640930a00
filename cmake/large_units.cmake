# Sources of one folder can be compiled together, eight at a time: what all of them include is then read once, and a first
# build takes a quarter less. A change to one of them takes longer, so who changes a lot turns it off:
#     cmake --preset release -DLARGE_UNITS=OFF
option(LARGE_UNITS "compile the sources of a folder together" OFF)

function(in_large_units result)  # ... the full names of sources: puts what is to be compiled instead into `result`
    set(units "")
    set(folders "")
    foreach(source ${ARGN})
        file(RELATIVE_PATH source ${PROJECT_SOURCE_DIR} ${source})
        cmake_path(GET source PARENT_PATH folder)
        list(APPEND folders ${folder})
        list(APPEND "in ${folder}" ${source})
    endforeach()
    list(REMOVE_DUPLICATES folders)
    foreach(folder ${folders})
        set(number 0)
        foreach(source ${in\ ${folder}})
            math(EXPR unit "${number} / 8")
            string(APPEND "text ${unit}" "#include \"${source}\"\n")
            math(EXPR number "${number} + 1")
        endforeach()
        foreach(unit RANGE ${unit})
            set(file ${PROJECT_BINARY_DIR}/units/${folder}/${unit}.cpp)
            file(CONFIGURE OUTPUT ${file} CONTENT "${text\ ${unit}}" @ONLY)  # leaves an equal file as it is
            list(APPEND units ${file})
            set("text ${unit}" "")
        endforeach()
    endforeach()
    set(${result} ${units} PARENT_SCOPE)
endfunction()
