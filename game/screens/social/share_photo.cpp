#include "game/screens/social/share_photo.h"

#include <filesystem>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/assets/files.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "game/framework/localization/composite_format.h"

using namespace engine;

namespace game {

Task<bool> SharePhoto::ShareScreenAsync() {
    const Image screen = co_await Graphics::Capture();
    const Path file =
        Application::Info().cache / ("Screenshot_" + FormatDate(DateTime::Now().Local(), "yyyyMMdd_HHmmss") + ".jpg");
    Files::Replace(file, WriteJpeg(screen, 85));
    const bool shared = co_await Desktop::ShareFile(file);
    std::filesystem::remove(file);  // the desktop has its copy
    co_return shared;
}

}  // namespace game
