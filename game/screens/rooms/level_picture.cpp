#include "game/screens/rooms/level_picture.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "engine/ui/doc/controls.h"
#include "game/online/levels/published_level.h"

using namespace engine;

namespace game {

static std::string PathOf(const std::string& arena) { return fmt::format("UI/Arenas/level_{:0>2}", arena); }

Task<> LevelPicture::Load(LevelPicture* self, doc::Image* image) {
    const auto found = co_await PublishedLevel::GetById(self->level_);
    if (!found.Success() || !found.Value()) co_return;
    self->publishedName_ = found.Value()->Name();
    const std::vector<std::string> own = found.Value()->ScriptedModeNames();
    if (!own.empty()) self->ownMode_ = own.front();
    self->picture_.Show(*image, found.Value()->GetImageSource(true, false));
}

void LevelPicture::Show(doc::Element& box, const std::string& levelId, const std::string& levelName) {
    const bool isArena = levelId == "LEGACY";
    const std::string& level = isArena ? levelName : levelId;
    if (level == level_) return;
    level_ = level;
    ownMode_.clear(), publishedName_.clear();
    loading_.Stop();
    picture_.Clear();
    box.Clear();
    const auto image = box.AddNew<doc::Image>();
    image->picks = false;
    if (isArena) return void(image->Inline().BackgroundImage(doc::Picture(Assets::Load<Texture>(PathOf(level)))));
    image->Class("blank");
    loading_ = Load(this, image.get());
}

}  // namespace game
