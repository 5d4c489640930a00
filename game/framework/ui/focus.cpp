#include "game/framework/ui/focus.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/doc/text_field.h"
#include "engine/ui/steps.h"
#include "game/framework/ui/menu_sounds.h"

using namespace engine;

namespace game {
namespace {

namespace doc = engine::ui::doc;
using Elements = std::vector<doc::Ptr<doc::Element>>;

bool IsShown(const doc::Element& element) {
    for (const doc::Element* at = &element; at; at = at->Parent())
        if (at->Resolved().Display() == doc::Display::None) return false;
    return true;
}

Elements Reachable(doc::Element& root) {
    Elements all = root.FindAll();
    std::erase_if(all, [](const auto& element) { return !element->focusable || !element->Enabled() || !IsShown(*element); });
    return all;
}

// A text field counts with its caption, or steps down a column of fields would pass it by.
Rect PlaceOf(const doc::Element& element) {
    const bool isInField = dynamic_cast<const doc::TextInput*>(&element) && element.Parent();
    return (isInField ? *element.Parent() : element).World();
}

// From middle to middle, but a wide field is straight above each of the buttons below it. What lies straight ahead wins over
// what is nearer but aslant, or no way would lead to some buttons.
float Aside(float a, float aSize, float b, float bSize) {
    // kAhead: how much it counts, for each unit, that something straight ahead isn't quite in the middle. kAslant: added for
    // what isn't straight ahead.
    constexpr float kAhead = 0.1f, kAslant = 75;
    const float apart = (b + bSize / 2) - (a + aSize / 2), within = std::min(std::abs(apart), std::abs(aSize - bSize) / 2);
    const float aside = std::copysign(std::abs(apart) - 0.9f * within, apart);
    const bool isAhead = std::max(a, b) < std::min(a + aSize, b + bSize);
    return isAhead ? kAhead * aside : aside + std::copysign(kAslant, aside);
}

Vec2 WayTo(const Rect& to, const Rect& from, Vec2 direction) {
    const Vec2 way = to.Centre() - from.Centre();
    return direction.x != 0 ? Vec2{way.x, Aside(from.y, from.height, to.y, to.height)}
                            : Vec2{Aside(from.x, from.width, to.x, to.width), way.y};
}

doc::Ptr<doc::Element> Nearest(const Elements& all, const doc::Element& from, Vec2 direction) {
    doc::Ptr<doc::Element> nearest;
    float shortest = kInfinity;
    for (const auto& element : all) {
        const float distance = ui::StepDistance(WayTo(PlaceOf(*element), PlaceOf(from), direction), direction);
        if (distance >= shortest) continue;
        shortest = distance;
        nearest = element;
    }
    return nearest;
}

doc::Ptr<doc::Element> Beside(const Elements& all, Vec2 place) {
    return *std::ranges::min_element(all, {},
                                     [&](const auto& element) { return Length(PlaceOf(*element).Centre() - place); });
}

doc::Ptr<doc::Element> Following(const Elements& all, const doc::Element& from, int step) {
    const auto at = std::ranges::find(all, &from, [](const auto& element) { return element.get(); });
    if (at == all.end()) return Beside(all, PlaceOf(from).Centre());
    const int count = int(all.size()), index = int(at - all.begin());
    return all[std::size_t((index + step + count) % count)];
}

void Focus(doc::Element& element) {
    element.Focus();
    if (auto* input = dynamic_cast<doc::TextInput*>(&element)) input->MarkOldText();
    for (doc::Element* above = element.Parent(); above; above = above->Parent())
        if (auto* view = dynamic_cast<doc::ScrollView*>(above)) view->Reveal(element);
}

void StepTo(doc::Element& element) {
    if (!element.Focused()) MenuSounds::OnStep.Raise();
    Focus(element);
}

}  // namespace

bool HasUsableFocus(const doc::Element& root) {
    const doc::Element* const focused = root.OnPanel() ? root.OnPanel()->Focused() : nullptr;
    return focused && focused->Enabled();
}

void FocusBeside(doc::Element& root, Vec2 place) {
    if (const Elements all = Reachable(root); !all.empty()) Focus(*Beside(all, place));
}

// A popup that lies open over the screen and must not be left by mistake, or else the screen itself.
static doc::Element& Innermost(doc::Element& root) {
    const auto popup = root.Find({}, "keeps-focus");
    return popup ? *popup : root;
}

void MoveFocusByKeys(doc::Element& root) {
    const auto [direction, places] = ui::TakeKeyStep();
    if (direction == Vec2() && places == 0) return;
    if (root.OnPanel()) root.OnPanel()->LetMouseRest();
    doc::Element& within = Innermost(root);
    const Elements all = Reachable(within);
    if (all.empty()) return;
    doc::Element* const from = root.OnPanel() ? root.OnPanel()->Focused() : nullptr;
    if (!from || !from->IsUnder(within)) return StepTo(*all.front());
    if (places != 0) return StepTo(*Following(all, *from, places));

    doc::Step step;
    step.direction = direction;
    from->Send(step);
    if (step.stopped) return;
    if (const auto to = Nearest(all, *from, direction)) StepTo(*to);
}

std::weak_ptr<doc::Element> TakeFocus() {
    std::weak_ptr<doc::Element> before;
    for (const doc::Document* document : doc::Document::All()) {
        const auto other = document->Root();
        doc::Element* focused = other && other->OnPanel() ? other->OnPanel()->Focused() : nullptr;
        if (!focused) continue;
        before = focused->weak_from_this();
        focused->Blur();
    }
    return before;
}

bool CloseOpenList(doc::Element& root) {
    return std::ranges::any_of(root.FindAll<doc::Dropdown>(), [](const auto& dropdown) { return dropdown->CloseList(); });
}

}  // namespace game
