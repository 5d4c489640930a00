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

// One overlay of the edit on the screen: a card that appears, stays and disappears. It is empty at first, and then gets one
// kind of content.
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

    const int index;  // index in the edit's list of overlays
    Element& root;
    std::vector<Label*> labels;  // labels that take the overlay's colour and glow
    bool mayMoveLetters = true;  // true: each letter is an element and can move alone. False: the text moves as a whole
    // Set by widgets: updates the content, and returns whether it can be seen. Gets the time in the recording, and the
    // seconds since the widget appeared.
    std::function<bool(float t, float age)> live;

    bool Evaluate(const ReplayPlayer&, float frameWidth);                // true: it can be seen
    engine::Rect PlaceOf(const ReplayOverlay&, float frameWidth) const;  // its place in the picture before it is turned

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
    bool wraps_ = false;  // a long text takes several lines, so that all of it is in the picture
    Shown<float> room_;
    Counter counter_;
    Shown<float> counted_;
    bool sized_ = false;
    StickerFrames sticker_;
    int frame_ = -1;
    engine::Colour stickerTint_;
};

}  // namespace game::overlays
