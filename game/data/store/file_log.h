#pragma once

#include <cstdint>
#include <fstream>
#include <string_view>

#include "engine/core/log.h"
#include "engine/core/path.h"

namespace game {

// A log that is added to from run to run. Once it is long, the next run begins a new one, and NAME.old keeps the last. Each line
// is in the file at once. Without a file, or on a full disk, it drops them.
class FileLog {
public:
    explicit FileLog(const engine::Path&);

    void Write(std::string_view text, engine::LogKind = engine::LogKind::Info);

    static constexpr std::uintmax_t kLong = 2'000'000;  // bytes

private:
    std::ofstream writer_;
};

}  // namespace game
