#pragma once

#include <functional>
#include <vector>

#include "game/replay/overlay/elements.h"
#include "game/replay/overlay/pictures.h"
#include "game/replay/overlay/stat_texts.h"

namespace game {
class ReplayPlayer;
}

namespace game::overlays {

// One overlay of the edit on screen: a card that comes, stands and goes. It is made empty, and filled with one thing.
class Entry {
public:
    Entry(Element& parent, const ReplayEdit&, int index);
    Entry(const Entry&) = delete;
    ~Entry();

    void ShowText(const ReplayOverlay&, const std::string& caption, const std::string& text, Counter = {});
    void ShowPicture(engine::Texture&);
    void ShowSticker(const StickerFrames&);
    void ShowLogo();
    Element& CloneWidget(std::string_view document);

    const int index;  // among the edit's overlays
    Element& root;
    std::vector<Label*> labels;  // that take its colour and glow
    bool mayMoveLetters = true;  // each letter is an element of its own. False: the text moves as one
    // Of a widget: brings it up to date, and says whether it shows. Gets the recording's time, and seconds since it came.
    std::function<bool(float t, float age)> live;

    bool Evaluate(const ReplayPlayer&, float frameWidth);                // true: it can be seen
    engine::Rect PlaceOf(const ReplayOverlay&, float frameWidth) const;  // in the picture, before it is turned

private:
    void Split(std::string_view text);
    void ShowImage(engine::Vec2 size);
    engine::Vec2 Place(const ReplayOverlay&, float scale, float frameWidth) const;
    void Tick(float elapsed);
    void Tint(const ReplayOverlay&, const Phases&);
    void Shade(const ReplayOverlay&, const Phases&, float glitch);
    void AdvanceSticker(const ReplayOverlay&, float age);
    void PaintSticker(engine::ui::Painter&) const;

    const int seed_;
    Element &body_, &clip_, &card_, &shard_;
    Element* image_ = nullptr;
    bool split_ = false;  // the labels are its letters
    Counter counter_;
    Shown<float> counted_;
    bool sized_ = false;
    StickerFrames sticker_;
    int frame_ = -1;
    engine::Colour stickerTint_;
};

}  // namespace game::overlays
