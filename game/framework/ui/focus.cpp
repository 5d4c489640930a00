#include "game/framework/ui/focus.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/core/time.h"
#include "engine/input/action.h"
#include "engine/input/input.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/event_system.h"

using namespace engine;

namespace game {
namespace {

namespace doc = engine::ui::doc;
using Elements = std::vector<doc::Ptr<doc::Element>>;

struct Way {
    Key key;
    Vec2 direction;  // y down, as in a panel
    bool writes;     // a text field wants it for its caret
};
constexpr Way kWays[] = {
    {Key::LeftArrow, {-1, 0}, true}, {Key::RightArrow, {1, 0}, true}, {Key::UpArrow, {0, -1}, false},
    {Key::DownArrow, {0, 1}, false}, {Key::PadLeft, {-1, 0}, false},  {Key::PadRight, {1, 0}, false},
    {Key::PadUp, {0, -1}, false},    {Key::PadDown, {0, 1}, false},
};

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

Vec2 Middle(const doc::Element& element) {
    const Rect area = element.World();
    return {area.x + area.width / 2, area.y + area.height / 2};
}

// What lies beside the way counts twice as far.
doc::Ptr<doc::Element> Nearest(const Elements& all, const doc::Element& from, Vec2 direction) {
    doc::Ptr<doc::Element> nearest;
    float shortest = kInfinity;
    for (const auto& element : all) {
        const Vec2 way = Middle(*element) - Middle(from);
        const float along = way.x * direction.x + way.y * direction.y;
        const float beside = std::abs(way.x * direction.y) + std::abs(way.y * direction.x);
        if (element.get() == &from || along < 1 || along + 2 * beside >= shortest) continue;
        shortest = along + 2 * beside;
        nearest = element;
    }
    return nearest;
}

doc::Ptr<doc::Element> Following(const Elements& all, const doc::Element& from, int step) {
    const auto at = std::ranges::find(all, &from, [](const auto& element) { return element.get(); });
    const int count = int(all.size()), index = int(at - all.begin());
    return all[std::size_t((index + step + count) % count)];
}

void Focus(doc::Element& element) {
    element.Focus();
    for (doc::Element* above = element.Parent(); above; above = above->Parent())
        if (auto* view = dynamic_cast<doc::ScrollView*>(above)) view->Reveal(element);
}

// A tilted stick steps at once, and on and on while it is held. Zero: no step in this frame.
Vec2 StickStep() {
    constexpr float kDeadZone = 0.6f;
    constexpr double kFirstRepeat = 0.5, kRepeat = 0.1;  // seconds, as on canvases
    static Vec2 last;
    static double next = 0;
    const float x = Input::Named("joystick 1 analog 0").Raw(), down = Input::Named("joystick 1 analog 1").Raw();
    Vec2 way;
    if (std::max(std::abs(x), std::abs(down)) > kDeadZone)
        way = std::abs(x) > std::abs(down) ? Vec2{std::copysign(1.f, x), 0} : Vec2{0, std::copysign(1.f, down)};
    const bool isNew = std::exchange(last, way) != way;
    if (way == Vec2() || (!isNew && Time::Real() < next)) return {};
    next = Time::Real() + (isNew ? kFirstRepeat : kRepeat);
    return way;
}

}  // namespace

void MoveFocusByKeys(doc::Element& root) {
    const auto go = [&](auto next) {
        const Elements all = Reachable(root);
        if (all.empty()) return;
        doc::Element* from = root.OnPanel() ? root.OnPanel()->Focused() : nullptr;
        const doc::Ptr<doc::Element> to = from && from->IsUnder(root) ? next(all, *from) : all.front();
        if (to) Focus(*to);
    };
    const auto step = [&](Vec2 direction) {
        go([&](const Elements& all, doc::Element& from) { return Nearest(all, from, direction); });
    };
    for (const Way& way : kWays)
        if (Input::Pressed(way.key) && !(way.writes && ui::EventSystem::IsEditingText())) {
            Input::Consume(way.key);
            step(way.direction);
        }
    if (const Vec2 direction = StickStep(); direction != Vec2()) step(direction);
    if (!Input::Pressed(Key::Tab)) return;
    Input::Consume(Key::Tab);
    const int places = (Input::HeldModifiers() & Modifiers::Shift) != Modifiers::None ? -1 : 1;
    go([places](const Elements& all, doc::Element& from) { return Following(all, from, places); });
}

}  // namespace game
