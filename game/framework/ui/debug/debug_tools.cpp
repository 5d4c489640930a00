#include "game/framework/ui/debug/debug_tools.h"

#include "engine/assets/assets.h"
#include "engine/input/action.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/render/camera.h"
#include "engine/render/texture.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/input/navigation_input_module.h"

using namespace engine;

namespace game {

static constexpr float CURSOR_SENSITIVITY = 0.6f;  // screens a second
static constexpr float kDeadZone = 0.2f;
static constexpr Key kClick = Key::PadB;

static SceneObject& Lasting(const char* name) {
    SceneObject& object = SceneObject::Create(name);
    object.KeepAcrossLoads();
    return object;
}

// ---- The cursor

DebugAnalogCursor& DebugAnalogCursor::Create() { return Lasting("AnalogCursor").Add<DebugAnalogCursor>(); }

void DebugAnalogCursor::OnAwake() {
    auto& screen = SceneObject::Create("Aiming cursor", &GetTransform()).Add<canvas::Canvas>();
    screen.scale = {.reference = {1920, 1080}, .match = 1};
    screen.order = 32767;
    cursorSprite_ = &SceneObject::Create("Cursor sprite", &screen.GetTransform()).Add<canvas::Image>();
    cursorSprite_->sprite = Assets::Load<Sprite>("Sprites/AimCursor");

    if (!ui::EventSystem::Current()) Lasting("EventSystem").Add<ui::EventSystem>();
    SceneObject& system = ui::EventSystem::Current()->GetObject();
    if (!system.Get<canvas::PointerInputModule>()) system.Add<NavigationInputModule>().forceModuleActive = true;
    ui::EventSystem::Current()->Override(this);
}

void DebugAnalogCursor::OnUpdate() {
    const Vec2 stick{Input::Named("joystick 1 analog 0").Raw(), -Input::Named("joystick 1 analog 1").Raw()};
    if (Length(stick) >= kDeadZone) position_ += stick * (CURSOR_SENSITIVITY * Time::Delta());
    position_ = {Clamp01(position_.x), Clamp01(position_.y)};
    cursorSprite_->Rectangle().SetAnchors(position_, position_);
}

Vec2 DebugAnalogCursor::MousePosition() const { return ToScreenSpace(float(Screen::Width()), float(Screen::Height())); }
bool DebugAnalogCursor::Held(int button) const { return button == 0 && Input::Held(kClick); }
bool DebugAnalogCursor::Pressed(int button) const { return button == 0 && Input::Pressed(kClick); }
bool DebugAnalogCursor::Released(int button) const { return button == 0 && Input::Released(kClick); }

Ray DebugAnalogCursor::GetViewportRay(const Camera* camera) const {
    if (!camera) return {};
    const RectInt part = camera->PixelPart();
    return camera->RayAt(Vec2{float(part.x), float(part.y)} + ToScreenSpace(float(part.width), float(part.height)));
}

// ---- The graph

QuickValueGrapher& QuickValueGrapher::Create(float bufferDuration, bool useUnscaledTime) {
    auto& grapher = Lasting("QuickValueGrapher").Add<QuickValueGrapher>();
    grapher.bufferDuration_ = bufferDuration;
    grapher.useUnscaledTime_ = useUnscaledTime;
    return grapher;
}

void QuickValueGrapher::AddSample(float value) {
    const double now = useUnscaledTime_ ? Time::Unscaled() : Time::Now();
    while (samples_.size() > 1 && now - samples_.front().first > double(bufferDuration_) + Time::kTolerance)
        samples_.pop_front();
    samples_.emplace_back(now, value);
    displayCurve_.keys.clear();
    for (const auto& [time, sample] : samples_)
        displayCurve_.keys.push_back({.time = float(time - samples_.front().first), .value = sample});
}

void DebugAnalogCursor::Describe(Type<DebugAnalogCursor>& t) {
    t.Name("VYRFramework.DebugAnalogCursor").Base<InputSource>();
}
void QuickValueGrapher::Describe(Type<QuickValueGrapher>& t) {
    t.Name("VYRFramework.QuickValueGrapher").Base<Behaviour>();
    t.Field("bufferDuration", &QuickValueGrapher::bufferDuration_);
    t.Field("useUnscaledTime", &QuickValueGrapher::useUnscaledTime_);
    t.Field("displayCurve", &QuickValueGrapher::displayCurve_).Passing();
}

}  // namespace game
