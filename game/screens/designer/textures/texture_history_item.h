#pragma once

#include <functional>
#include <memory>

#include "game/online/generation/records.h"
#include "game/screens/levels/level_views.h"

namespace game {

// A row of the textures that were made before: picture, words, kind of surface, and how long ago.
class TextureHistoryItem {
public:
    using Event = std::shared_ptr<AITextureEvent>;

    TextureHistoryItem(doc::Element& list, Event, std::function<void(Event)> onSelected);
    ~TextureHistoryItem();

    const Event& TextureEvent() const { return textureEvent_; }
    void SetSelected(bool);

private:
    Event textureEvent_;
    doc::Ptr<doc::Button> row_;
    ShownPicture icon_;
};

std::string AgeText(engine::DateTime created, engine::DateTime now);  // like "3h ago", and after a week the date

}  // namespace game
