#pragma once

#include <optional>
#include <string_view>

#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/element.h"
#include "engine/ui/doc/style.h"
#include "game/replay/overlay/animation.h"

// What all graphics do with their elements. An element lives as long as its entry: widgets keep plain pointers.
namespace game::overlays {

namespace doc = engine::ui::doc;
using doc::Element;
using doc::Label;

Element& CloneInto(Element& parent, std::string_view document);  // of the folder UI. Its labels show tags as they are

// The part of that name, or class; throws if the document lacks it.
Element& Part(Element& scope, std::string_view name, doc::Word cls = {});
Label& LabelIn(Element& scope, std::string_view name);

inline void Move(Element& element, engine::Vec2 by) { element.Inline().Translate(doc::Shift{by.x, by.y}); }
inline void Swell(Element& element, float factor) { element.Inline().Scale(engine::Vec2{factor, factor}); }
void Apply(Element&, const Pose&);
void SlideIn(Element&, float progress, float from);  // sideways, fading in
bool Show(Element&, bool shown);                     // gives `shown`

// Uncovers the card in a clip. False: it has no size yet, and must not be drawn.
bool Wipe(Element& host, Element& clip, Element& card, Element* shard, const WipeState&);

// Texts are made only when what they show is another value.
template <class T> class Shown {
public:
    bool Changed(const T& now) { return std::exchange(last_, now) != now; }

private:
    std::optional<T> last_;
};

}  // namespace game::overlays
