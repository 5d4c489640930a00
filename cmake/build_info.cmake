# Writes into FILE from which commit a program was built. It runs right after linking, so later changes of the
# sources don't count.
execute_process(COMMAND git describe --always --dirty=+changes --abbrev=12 --exclude=* WORKING_DIRECTORY ${SOURCES}
    OUTPUT_VARIABLE commit OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
string(TIMESTAMP now "%Y-%m-%dT%H:%M:%SZ" UTC)
file(WRITE ${FILE} "{\"buildHash\":\"${commit}\",\"builtAt\":\"${now}\"}\n")
