#include "engine/ui/layout_faults.h"

#include <algorithm>

#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/drawing.h"
#include "engine/ui/doc/panels.h"
#include "engine/ui/doc/shown.h"
#include "engine/ui/doc/text_look.h"
#include "engine/ui/surfaces.h"
#include "engine/ui/survey.h"

namespace engine::ui {
namespace {

constexpr float kTouch = 4;  // units that neighbours may share

std::string Short(const std::string& text) {
    constexpr std::size_t kLetters = 60;
    if (text.size() <= kLetters) return text;
    std::size_t end = kLetters;
    while ((text[end] & 0xC0) == 0x80) end--;  // not within a letter
    return text.substr(0, end) + "…";
}
std::string Quoted(doc::Element& element) { return "\"" + Short(TextOn(element)) + "\" in " + PathOf(element); }

bool IsThere(const Rect& place) { return place.width > kTouch && place.height > kTouch; }

void AddText(doc::Element& element, std::vector<std::string>& all) {
    constexpr float kRounding = 2;        // units: a pixel of a small window
    constexpr float kEnough = 18;         // letters before the "…", which tell most names apart
    constexpr float kReadable = 2 / 3.f;  // of a text's usual size
    const auto* text = dynamic_cast<const doc::Text*>(&element);
    if (!text || text->Get().empty()) return;
    const Rect room = element.ContentRect();
    if (room.width <= 1 || room.height <= 1) return all.push_back("no room for " + Quoted(element));
    if (!IsThere(VisiblePart(element))) return;
    const doc::FinalStyle& style = StateOf(element).style;
    const Vec2 line = text->Measured();
    const bool wraps = style.WhiteSpace == doc::WhiteSpace::Normal || style.WhiteSpace == doc::WhiteSpace::PreWrap;
    // The share of it for which there is room
    const float fits =
        wraps ? (room.height + line.y / 2) / text->Measured(room.width + kRounding).y : (room.width + kRounding) / line.x;
    const bool shrinks = style.TextOverflow == doc::TextOverflow::Shrink;
    const TextStyle look = doc::TextStyleOf(style, true);
    const float least = shrinks && !wraps ? look.smallest / look.size : 1;  // its smallest size, as a share of the usual one
    const bool getsDots = style.TextOverflow == doc::TextOverflow::Ellipsis || (shrinks && !wraps);
    if (getsDots && fits < least && fits / least * float(text->Get().size()) < kEnough)
        all.push_back("cut " + Quoted(element));
    else if (shrinks && fits < (wraps ? kReadable * kReadable : kReadable)) all.push_back("tiny " + Quoted(element));
}

void AddPicture(doc::Element& element, std::vector<std::string>& all) {
    constexpr float kPattern = 3;  // pictures that are repeated more often than this are meant to be
    const doc::FinalStyle& style = StateOf(element).style;
    const Rect box = element.Layout();
    const Vec2 drawn = doc::DrawnSize(box, style.BackgroundImage, style.BackgroundSize);
    if (drawn.x <= 0 || drawn.y <= 0 || !IsThere(VisiblePart(element))) return;
    const Vec2 times{box.width / drawn.x, box.height / drawn.y};
    const auto repeats = [](doc::PictureRepeat::Kind kind, float count) {
        return kind == doc::PictureRepeat::Yes && count > 1.02f && count < kPattern;
    };
    if (repeats(style.BackgroundRepeat.x, times.x) || repeats(style.BackgroundRepeat.y, times.y))
        all.push_back("repeated picture in " + PathOf(element));
    if (std::min(times.x, times.y) < 0.75f) all.push_back("cropped picture in " + PathOf(element));
}

struct Control {
    doc::Element* element;
    Rect place;
};

// Layers that cover the screen take presses, too, and lie under everything.
bool IsLayerUnder(const Control& layer, const Control& other) {
    return layer.place.width * layer.place.height > 6 * other.place.width * other.place.height;
}

void AddControls(const std::vector<Control>& controls, Rect window, std::vector<std::string>& all) {
    for (std::size_t i = 0; i < controls.size(); i++) {
        const auto& [element, place] = controls[i];
        const Rect inside = doc::Common(place, window);
        if (inside.width * inside.height < 0.8f * place.width * place.height) all.push_back("outside " + Quoted(*element));
        for (std::size_t below = 0; below < i; below++) {
            const Control& other = controls[below];
            if (IsThere(doc::Common(place, other.place)) && !element->IsUnder(*other.element) &&
                !IsLayerUnder(other, controls[i]) && !IsLayerUnder(controls[i], other))
                all.push_back("under " + Quoted(*element) + ": " + PathOf(*other.element));
        }
    }
}

}  // namespace

std::vector<std::string> FindLayoutFaults() {
    std::vector<std::string> all;
    for (const Surfaces::Entry& entry : Surfaces::BackToFront()) {
        auto* const panel = dynamic_cast<doc::Panel*>(entry.surface);
        if (!panel) continue;
        std::vector<Control> controls;
        EachShown(panel->Top(), [&](doc::Element& element) {
            AddText(element, all);
            AddPicture(element, all);
            const Rect place = VisiblePart(element);
            if (IsThere(place) && IsPressable(element)) controls.push_back({&element, place});
        });
        AddControls(controls, panel->Top().World(), all);
    }
    for (const std::string& pair : FindCoveredTexts({}, false)) all.push_back("covered \"" + pair + "\"");
    return all;
}

}  // namespace engine::ui
