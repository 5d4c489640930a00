#include "game/framework/cache/growth.h"

using namespace engine;

namespace game::Growth {

std::uintmax_t BytesIn(const Path& folder, const std::function<bool(std::string_view name)>& isCounted) {
    std::uintmax_t bytes = 0;
    std::error_code none, gone;
    for (const auto& file : std::filesystem::directory_iterator(folder, none)) {
        if (isCounted && !isCounted(file.path().filename().string())) continue;
        const std::uintmax_t size = file.file_size(gone);
        if (gone) continue;
        // Players of one machine share copies of a replay
        const std::uintmax_t names = file.hard_link_count(gone);
        bytes += gone || names == 0 ? size : size / names;
    }
    return bytes;
}

bool LeavesRoom(const Path& folder, std::uintmax_t bytes) {
    constexpr std::uintmax_t kLeft = std::uintmax_t(512) << 20;
    std::error_code unknown;
    const auto space = std::filesystem::space(folder, unknown);
    return unknown || space.available > kLeft + bytes;  // there may be no such folder yet
}

}  // namespace game::Growth
