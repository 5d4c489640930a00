#pragma once

#include <optional>
#include <string_view>

#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/element.h"
#include "engine/ui/doc/style.h"
#include "game/replay/overlay/animation.h"

// Helpers for the elements of all graphics. An element exists as long as its entry, so widgets can keep plain pointers.
namespace game::overlays {

namespace doc = engine::ui::doc;
using doc::Element;
using doc::Label;

// `document`: a file of the folder UI. Its labels don't read tags
Element& CloneInto(Element& parent, std::string_view document);

// Finds an element by its name or class. Throws if the document has none.
Element& Part(Element& scope, std::string_view name, doc::Word cls = {});
Label& LabelIn(Element& scope, std::string_view name);

inline void Move(Element& element, engine::Vec2 by) { element.Inline().Translate(doc::Shift{by.x, by.y}); }
inline void Swell(Element& element, float factor) { element.Inline().Scale(engine::Vec2{factor, factor}); }
void Apply(Element&, const Pose&);
void SlideIn(Element&, float progress, float from);  // moves it sideways while it fades in
bool Show(Element&, bool shown);                     // returns `shown`

// Uncovers the card in a clip. False: it has no size yet, and must not be drawn.
bool Wipe(Element& host, Element& clip, Element& card, Element* shard, const WipeState&);

// Remembers the value that a text shows, so that the text is only made again when the value has changed.
template <class T> class Shown {
public:
    bool Changed(const T& now) { return std::exchange(last_, now) != now; }

private:
    std::optional<T> last_;
};

}  // namespace game::overlays
