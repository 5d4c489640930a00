#include "game/screens/rooms/level_picture.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "engine/ui/doc/controls.h"
#include "game/online/levels/published_level.h"

using namespace engine;

namespace game {

static std::string PathOf(const std::string& arena) { return fmt::format("UI/Arenas/level_{:0>2}", arena); }

static Task<> Load(ShownPicture* picture, doc::Image* image, std::string level) {
    const auto found = co_await PublishedLevel::GetById(std::move(level));
    if (found.Success() && found.Value()) picture->Show(*image, found.Value()->GetImageSource(true, false));
}

void LevelPicture::Show(doc::Element& box, const std::string& levelId, const std::string& levelName) {
    const bool isArena = levelId == "LEGACY";
    const std::string& level = isArena ? levelName : levelId;
    if (level == level_) return;
    level_ = level;
    loading_.Stop();
    picture_.Clear();
    box.Clear();
    const auto image = box.AddNew<doc::Image>();
    image->picks = false;
    if (isArena) return void(image->Inline().BackgroundImage(doc::Picture(Assets::Load<Texture>(PathOf(level)))));
    image->Class("blank");
    loading_ = Load(&picture_, image.get(), level);
}

}  // namespace game
