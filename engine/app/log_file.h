#pragma once

#include <fstream>

#include "engine/core/log.h"
#include "engine/core/path.h"

namespace engine {

// Writes the log to a file as well, as long as this lives. The file begins anew each time.
class LogFile final : public LogWriter {
public:
    explicit LogFile(const Path&);
    ~LogFile() override;

    void Write(const LogEntry&) override;

private:
    std::ofstream file_;
    LogWriter* const before_;
};

}  // namespace engine
