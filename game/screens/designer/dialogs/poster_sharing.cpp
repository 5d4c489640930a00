#include "game/screens/designer/dialogs/poster_sharing.h"

#include <filesystem>

#include <fmt/format.h>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/render/graphics.h"
#include "game/framework/localization/composite_format.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

Image PixelsOf(const Texture& texture) {
    const RectInt all{0, 0, texture.Width(), texture.Height()};
    const Temporary copy({.width = all.width, .height = all.height});
    Graphics::Copy(texture, &*copy);
    const DrawInto target(&*copy);
    return Graphics::Read(all);
}

// Two posters that are saved in the same second get different names.
static Path FreeName(const Path& folder) {
    const std::string stem = "Poster_" + FormatDate(DateTime::Now().Local(), "yyyyMMdd_HHmmss");
    Path path = Files::In(folder, stem + ".png");
    for (int i = 2; std::filesystem::exists(path); i++) path = Files::In(folder, fmt::format("{}_{}.png", stem, i));
    return path;
}

Task<> SharePoster(const Texture& poster) {
    Path path;
    try {
        const Bytes png = WritePng(PixelsOf(poster));
        path = FreeName(Application::Info().persistent / "Shared");
        Files::Replace(path, png);
    } catch (const std::exception& error) {
        co_return Log::Warning("[Poster] Failed to write share file: " + std::string(error.what()));
    }
    if (!Desktop::CanShareFiles())
        co_return Log::Warning("[Poster] Native share unsupported on this platform; saved file: " + path.string());
    if (co_await Desktop::ShareFile(path)) SoundManager::Play("coins");
    else Log::Warning("[Poster] Native share failed for file: " + path.string());
}

}  // namespace game
