#include "game/driving/hud/split_pad.h"

#include <cmath>

#include "engine/types/type.h"
#include "engine/ui/doc/markup.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {

SplitPad::SplitPad() {
    On<PointerDown>([this](PointerDown& e) {
        if (!inputEnabled) return;
        pointerId_ = e.pointer;
        Capture(e.pointer);
        Apply(Split(e.local));
        e.Stop();
    });
    On<PointerMove>([this](PointerMove& e) {
        if (e.pointer != pointerId_ || !inputEnabled) return;
        Apply(World().Contains(e.at) ? Split(e.local) : 0);
    });
    On<PointerUp>([this](PointerUp& e) {
        if (e.pointer != pointerId_) return;
        Release();
        e.Stop();
    });
    On<CaptureLost>([this](CaptureLost& e) {
        if (e.pointer == pointerId_) Release();
    });
}

int SplitPad::Split(Vec2 local) const {
    const Rect inner = ContentRect();
    const float beside = local.x - inner.x - inner.width / 2;
    return std::fabs(beside) <= deadZone ? 0 : beside > 0 ? 1 : -1;
}

void SplitPad::Release() {
    const int held = std::exchange(pointerId_, -1);
    if (held >= 0 && Holds(held)) Element::Release(held);
    Apply(0);
}

void SplitPad::Apply(int now) {
    if (std::exchange(value_, now) == now) return;
    const auto show = [this](const std::string& half, bool active) {
        if (const auto element = half.empty() ? nullptr : Find(half)) element->Class("is-active", active);
    };
    show(leftChild, now < 0);
    show(rightChild, now > 0);
    valueChanged.Raise(now);
}

void SplitPad::Describe(Type<SplitPad>& t) {
    t.Name("SplitPad").Base<Element>();
    t.Field("LeftChild", &SplitPad::leftChild).With(Attribute{"left-child"});
    t.Field("RightChild", &SplitPad::rightChild).With(Attribute{"right-child"});
    t.Field("DeadZone", &SplitPad::deadZone).With(Attribute{"dead-zone"});
}

}  // namespace game
