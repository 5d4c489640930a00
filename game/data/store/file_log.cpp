#include "game/data/store/file_log.h"

#include <fmt/format.h>

#include <algorithm>

#include "game/framework/localization/composite_format.h"

using namespace engine;

namespace game {

static const Path& WithRoom(const Path& file) {
    std::error_code ignored;
    if (const auto size = std::filesystem::file_size(file, ignored); !ignored && size > FileLog::kLong)
        std::filesystem::rename(file, file.string() + ".old", ignored);
    return file;
}

FileLog::FileLog(const Path& file) : writer_(WithRoom(file), std::ios::app) {
    if (!writer_) Log::Warning("There is no log at " + file.string());
}

void FileLog::Write(std::string_view text, LogKind kind) {
    static constexpr const char* kNames[] = {"Error", "Assert", "Warning", "Log", "Exception"};
    std::string line = fmt::format("{} {} {}\n", FormatDate(DateTime::Now().Local(), "G"), kNames[int(kind)], text);
    std::ranges::replace_if(line, [](unsigned char c) { return c > 127; }, '?');
    writer_ << line << std::flush;
    writer_.clear();  // a full disk may have room again
}

}  // namespace game
