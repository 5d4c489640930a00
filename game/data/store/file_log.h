#pragma once

#include <cstdint>
#include <fstream>
#include <string_view>

#include "engine/core/log.h"
#include "engine/core/path.h"

namespace game {

// A log that is continued from run to run. Once it is long, the next run begins a new one and keeps the old one as NAME.old.
// Each line is written to the file immediately. Without a file, or on a full disk, lines are dropped.
class FileLog {
public:
    explicit FileLog(const engine::Path&);

    void Write(std::string_view text, engine::LogKind = engine::LogKind::Info);

    static constexpr std::uintmax_t kLong = 2'000'000;  // bytes

private:
    std::ofstream writer_;
};

}  // namespace game
