#include "game/framework/cache/growth.h"

#include <utility>

#include "engine/core/lifecycle.h"
#include "game/framework/ui/dialogs/dialog_util.h"

using namespace engine;

namespace game::Growth {

static bool hasToldOfDisk = false;
static const StartupHook forget{Startup::Earliest, [] { hasToldOfDisk = false; }};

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

bool MayCome(const Path& folder, std::uintmax_t there, std::uintmax_t bytes, const Limits& limits) {
    if (there + bytes > limits.most) return false;
    std::error_code unknown;
    const auto space = std::filesystem::space(folder, unknown);
    if (unknown || space.available > limits.left + bytes) return true;  // there may be no such folder yet
    if (!std::exchange(hasToldOfDisk, true))
        DialogUtil::ShowInfoDialog(
            {"account_disk_full",
             "This machine's disk is nearly full, so some of your account's trucks, levels and replays aren't here. "
             "Nothing is lost: free 1 GB, then start the game again."});
    return false;
}

}  // namespace game::Growth
