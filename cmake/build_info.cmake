# Says in FILE which state of the sources a program was built from. Runs after it was linked, so what changes later doesn't count.
execute_process(COMMAND git describe --always --dirty=+changes --abbrev=12 --exclude=* WORKING_DIRECTORY ${SOURCES}
    OUTPUT_VARIABLE commit OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
string(TIMESTAMP now "%Y-%m-%dT%H:%M:%SZ" UTC)
file(WRITE ${FILE} "{\"buildHash\":\"${commit}\",\"builtAt\":\"${now}\"}\n")
