#include "game/framework/platform/cloud_save_utility.h"

#include <fmt/format.h>
#include <cstdlib>

#include "engine/app/application.h"
#include "engine/core/threads.h"
#include "game/framework/platform/screenshot.h"
#include "game/framework/util/time_texts.h"

using namespace engine;

namespace game::CloudSaveUtility {

static int64_t DayOf(DateTime time) { return time.Local().ticks / (86'400 * DateTime::kTicksPerSecond); }

std::string GetSaveDisplayName(DateTime saveDate) {
    return ToRelativeTimeString(int(std::abs(DayOf(DateTime::Now()) - DayOf(saveDate))));
}

std::string GenerateUniqueFilename(bool isAutoSave) {
    const DateTime::Calendar today = DateTime::Now().Local().Fields();
    return fmt::format("{}_{:04}-{:02}-{:02}", isAutoSave ? "AUTOSAVE" : "SAVEGAME", today.year, today.month, today.day);
}

Path FolderHere() { return Application::Info().persistent / "CloudSaves"; }

static bool IsBlack(const Image& picture) {
    constexpr std::byte kDark{24};
    for (std::size_t i = 0; i < picture.bytes.size(); i++)
        if (i % 4 != 3 && std::byte(picture.bytes[i]) > kDark) return false;  // the fourth is the alpha
    return true;
}

Task<std::optional<Bytes>> CaptureThumbnailPngAsync(int textureHeight) {
    std::optional<Image> picture = co_await Screenshot::CaptureAsync(textureHeight);
    if (!picture) co_return std::nullopt;
    co_return co_await Workers::Run([picture = std::move(*picture)]() -> std::optional<Bytes> {
        if (IsBlack(picture)) return std::nullopt;
        return WritePng(picture);
    });
}

}  // namespace game::CloudSaveUtility
