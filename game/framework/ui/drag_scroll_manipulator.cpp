#include "game/framework/ui/drag_scroll_manipulator.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "engine/core/time.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/scroll_view.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {
namespace {

// A drag that began on a slider belongs to it, however far the pointer strays.
bool IsOnSlider(const Element* pressed, const Element& view) {
    for (; pressed && pressed != &view; pressed = pressed->Parent())
        if (dynamic_cast<const Slider*>(pressed) || dynamic_cast<const IntegerSlider*>(pressed)) return true;
    return false;
}

// How far the content gives way to a pull beyond its end, in the view's units: less and less.
float Stretched(float pull, float gives) {
    constexpr float kMost = 120;
    return std::copysign(kMost * (1 - std::exp(-gives * std::fabs(pull) / kMost)), pull);
}

struct Grip {
    int pointer = -1;
    Vec2 at, offset;  // the pointer's place and the view's offset when the press began
    Vec2 stretch;
    Timer back;

    void Show(ScrollView& view, Vec2 stretched) {
        if (stretch == Vec2() && stretched == Vec2()) return;
        stretch = stretched;
        const Vec2 place = view.Offset() + stretched;
        view.Content().Inline().Translate(Shift{-place.x, -place.y});
    }

    void LetGo(ScrollView& view) {
        constexpr double kTakes = 0.25;  // seconds until content that was pulled too far is back
        pointer = -1;
        if (stretch == Vec2()) return;
        back = view.Every(16, [this, &view, from = stretch, since = Time::Real()] {
            const float left = 1 - Clamp01(float((Time::Real() - since) / kTakes));
            Show(view, from * (left * left * left));
            if (left == 0) back.Stop();
        });
    }
};

// Adds room below the last row, so that it can be dragged away from the edge.
void LeaveRoomBelow(ScrollView& view, float padding) {
    const auto measure = [&view, padding](GeometryChanged&) {
        float bottom = 0;
        for (const Ptr<Element>& child : view.Content().Children()) bottom = std::max(bottom, child->Layout().Max().y);
        const bool isLong = view.GetMode() != ScrollMode::Across && bottom > view.Viewport().ContentRect().height;
        if (isLong) view.Content().Inline().PaddingBottom(padding);
        else view.Content().Inline().PaddingBottom(Unset);
    };
    view.Content().On<GeometryChanged>(measure);
    view.Viewport().On<GeometryChanged>(measure);
}

}  // namespace

void DragScrollManipulator::AddTo(ScrollView& view) const {
    if (elasticResistance > 0 && bottomPadding > 0) LeaveRoomBelow(view, bottomPadding);
    const auto grip = std::make_shared<Grip>();
    Element& window = view.Viewport();
    window.On<PointerDown>(
        [grip, &view, &window](PointerDown& e) {
            const Rect all = view.Content().World(), seen = window.World();
            const bool fits = all.height <= seen.height && all.width <= seen.width;
            if (fits || IsOnSlider(e.target.get(), window)) return void(grip->pointer = -1);
            grip->back.Stop();
            grip->pointer = e.pointer, grip->at = e.at, grip->offset = view.Offset();
        },
        Phase::Down);
    window.On<PointerMove>(
        [grip, &view, &window, threshold = threshold, gives = elasticResistance](PointerMove& e) {
            if (e.pointer != grip->pointer || !(e.held & 1)) return;
            Vec2 way = grip->at - e.at;
            if (view.GetMode() == ScrollMode::Down) way.x = 0;
            if (view.GetMode() == ScrollMode::Across) way.y = 0;
            if (engine::Length(way) > threshold) window.Capture(e.pointer);
            if (!window.Holds(e.pointer)) return;
            const Rect all = view.Content().World(), seen = window.World();
            const Vec2 wanted = grip->offset + way;
            const auto beyond = [gives](float at, float room) {
                return Stretched(at - std::clamp(at, 0.f, std::max(room, 0.f)), gives);
            };
            view.ScrollTo(wanted);
            grip->Show(view, {beyond(wanted.x, all.width - seen.width), beyond(wanted.y, all.height - seen.height)});
        },
        Phase::Down);
    window.On<PointerUp>([grip, &view](PointerUp&) { grip->LetGo(view); }, Phase::Down);
}

}  // namespace game
