#pragma once

#include <fstream>

#include "engine/core/log.h"
#include "engine/core/path.h"

namespace engine {

// Writes the log to a file as well, as long as this lives. The file begins anew each time, and whenever it grows too large.
class LogFile final : public LogWriter {
public:
    explicit LogFile(const Path&, std::streamoff largest = 16 << 20);
    ~LogFile() override;

    void Write(const LogEntry&) override;

private:
    const Path path_;
    const std::streamoff largest_;
    std::ofstream file_;
    LogWriter* const before_;
};

}  // namespace engine
