#include "game/scripting/host/ui/input_guard.h"

#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/doc/text_field.h"

namespace game {
namespace {

namespace doc = engine::ui::doc;
using engine::Rect;

void ForAllParts(doc::Element& element, const auto& visit) {
    visit(element);
    for (const doc::Ptr<doc::Element>& part : element.Parts()) ForAllParts(*part, visit);
}

// A field takes the pointer with its parts, and a sheet may have put those anywhere.
void ForWhatPicks(doc::Element& control, const auto& visit) {
    if (dynamic_cast<doc::AnyField*>(&control)) return ForAllParts(control, visit);
    visit(control);
    if (auto* view = dynamic_cast<doc::ScrollView*>(&control))
        ForAllParts(view->Across(), visit), ForAllParts(view->Down(), visit);
}

bool MayLieAt(const Rect& place, const Rect& screen, const ControlRights& rights) {
    const Rect part{place.x / screen.width, place.y / screen.height, place.width / screen.width,
                    place.height / screen.height};
    if (!(part.width * part.height <= rights.largestShare)) return false;
    return !rights.area ||
           std::ranges::none_of(rights.area->Reserved(), [&](const Rect& reserved) { return reserved.Overlaps(part); });
}

}  // namespace

bool IsTypedInto(const doc::Element& element) {
    return dynamic_cast<const doc::TextField*>(&element) || dynamic_cast<const doc::IntegerField*>(&element) ||
           dynamic_cast<const doc::FloatField*>(&element);
}

void IgnorePointer(doc::Element& root) {
    ForAllParts(root, [](doc::Element& element) { element.picks = false; });
}

bool GuardControl(doc::Element& control, const ControlRights& rights) {
    if (!control.OnPanel() || std::isnan(control.Layout().width)) return true;  // the control hasn't been laid out yet
    const Rect screen = control.OnPanel()->Top().Layout();
    bool fits = true;
    ForWhatPicks(control, [&](doc::Element& part) {
        fits &= std::isnan(part.Layout().width) || MayLieAt(part.World(), screen, rights);
    });
    const bool mayBeUsed = !isTypingForbidden || !IsTypedInto(control);
    if (!mayBeUsed) control.Blur();
    if (const bool enabled = fits && mayBeUsed && rights.enabled; control.EnabledSelf() != enabled) control.Enable(enabled);
    ForWhatPicks(control, [&](doc::Element& part) { part.picks = fits && rights.takesPointer; });
    return fits;
}

}  // namespace game
