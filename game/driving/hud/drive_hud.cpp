#include "game/driving/hud/drive_hud.h"

#include <bit>

#include "engine/assets/assets.h"
#include "engine/render/render_texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "game/driving/hud/damage_indicator.h"
#include "game/driving/hud/failure_feed.h"
#include "game/driving/hud/split_pad.h"

using namespace engine;

namespace game {
namespace {

constexpr int kHudOrder = 150;  // among the documents on the screen

struct Named {
    DriveControl control;
    const char* element;
    Event<> UIButtonDriveHud::* tapped = nullptr;
};
constexpr Named kElements[] = {
    {DriveControl::Camera, "button-camera", &UIButtonDriveHud::CameraTapped},
    {DriveControl::Respawn, "button-respawn", &UIButtonDriveHud::RespawnTapped},
    {DriveControl::RearSteer, "button-rear-steer", &UIButtonDriveHud::RearSteerTapped},
    {DriveControl::Repair, "button-repair", &UIButtonDriveHud::RepairTapped},
    {DriveControl::Fire, "button-fire", &UIButtonDriveHud::FireTapped},
    {DriveControl::Exhaust, "button-exhaust", &UIButtonDriveHud::ExhaustTapped},
    {DriveControl::PatrolLight, "button-patrol-light", &UIButtonDriveHud::PatrolLightTapped},
    {DriveControl::Pause, "button-pause", &UIButtonDriveHud::PauseTapped},
    {DriveControl::Screenshot, "button-screenshot", &UIButtonDriveHud::ScreenshotTapped},
    {DriveControl::Tcs, "button-tcs"},
    {DriveControl::Steering, "button-steering"},
    {DriveControl::Throttle, "button-throttle"},
    {DriveControl::JoystickLeft, "joystick-left"},
    {DriveControl::JoystickRight, "joystick-right"},
    {DriveControl::DamageIndicator, "damage-indicator"},
    {DriveControl::FailureFeed, "failure-feed"},
};

template <class F> void EachControl(DriveControl mask, F call) {
    for (uint32_t left = uint32_t(mask); left; left &= left - 1) call(DriveControl(1u << std::countr_zero(left)));
}

}  // namespace

// ---- The document

doc::Document* UIButtonDriveHud::ResolveDocument() {
    docHost = &SceneObject::Create("UIButtonDriveHud_UIDoc", &GetTransform());
    return &docHost->Add<doc::Document>();
}
doc::PanelSettings* UIButtonDriveHud::CreatePanelSettings() { return &UIPanelSettingsFactory::CreateHud(kHudOrder); }
void UIButtonDriveHud::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/UIButtonDriveHud");
}

bool UIButtonDriveHud::WireUI(doc::Element& root) {
    hud = root.Find("drive-hud");
    if (!hud) return false;
    WireCallback<doc::GeometryChanged>(hud, [this](doc::GeometryChanged& e) {
        hud->Class("narrow", e.now.width < float(UIPanelSettingsFactory::HudReferenceResolution.width));
    });
    steering = hud->Find<SplitPad>("button-steering");
    throttle = hud->Find<SplitPad>("button-throttle");
    WirePad(steering, SteerChanged);
    WirePad(throttle, ThrottleChanged);
    WireArrow();
    for (const Named& named : kElements)
        if (named.tapped)
            WireClickable(hud->Find(named.element), [this, named] {
                if (named.control != DriveControl::Pause) {
                    Tapped.Raise(named.control);
                    if (Has(blockedTaps, named.control)) return;
                }
                (this->*named.tapped).Raise();
            });
    JoystickLeft.Attach(hud->Find("joystick-left"), hud->Find("joystick-left-thumb"));
    JoystickRight.Attach(hud->Find("joystick-right"), hud->Find("joystick-right-thumb"));
    TrackUnwire([this] {
        JoystickLeft.Unwire();
        JoystickRight.Unwire();
    });
    TrackUnwire(TruckDamageIndicator::Mount(*hud));
    TrackUnwire(TruckFailureFeed::Mount(*hud));
    ApplyAll();
    return true;
}
void UIButtonDriveHud::WirePad(const doc::Ptr<SplitPad>& pad, Event<int>& changed) {
    if (!pad) return;
    auto listening = std::make_shared<Subscription>(pad->ValueChanged.Add([&changed](int value) { changed.Raise(value); }));
    TrackUnwire([listening] { listening->End(); });
}
void UIButtonDriveHud::OnUnwire() {
    Destroy(docHost.Get());
    Destroy(arrowTexture.Get());
}

doc::Ptr<doc::Element> UIButtonDriveHud::Element(DriveControl control) const {
    if (hud)
        for (const Named& named : kElements)
            if (named.control == control) return hud->Find(named.element);
    return nullptr;
}

// ---- What is shown

void UIButtonDriveHud::ApplyAll() {
    hud->Class("hidden", !hudVisible);
    SetPaused(paused);
    EachControl(DriveControl::All, [this](DriveControl control) { ApplyVisible(control); });
    ApplyArrow();
    SetInputEnabled(DriveControl::None, true);
    for (const auto& [control, icon] : icons) SetIcon(control, icon.Get());
    for (const auto& [control, classes] : stateClasses)
        if (const auto element = Element(control))
            for (const auto& [cls, on] : classes) element->Class(cls, on);
}

void UIButtonDriveHud::ApplyVisible(DriveControl control) {
    const bool hide = !IsVisible(control);
    if (control == DriveControl::JoystickLeft) return JoystickLeft.Hide(hide);
    if (control == DriveControl::JoystickRight) return JoystickRight.Hide(hide);
    const auto element = Element(control);
    if (!element) return;
    element->Class(Has(DriveControl::Failures, control) ? "suppressed" : "hidden", hide);
    if (auto* pad = dynamic_cast<SplitPad*>(element.get()); pad && hide) pad->Release();
}

void UIButtonDriveHud::SetVisible(DriveControl controls, bool visible) {
    if (Has(controls, DriveControl::Respawn)) controls = controls | DriveControl::RearSteer;
    if (visible) {
        controls = controls & ~(DriveControl::Actions & ~truckActions);
        hiddenControls = hiddenControls & ~controls;
    } else {
        hiddenControls = hiddenControls | controls;
    }
    if (hud) EachControl(controls, [this](DriveControl control) { ApplyVisible(control); });
}
void UIButtonDriveHud::ShowOnly(DriveControl controls) {
    SetVisible(DriveControl::All, false);
    SetVisible(controls, true);
}
void UIButtonDriveHud::SetTruckActions(DriveControl supported) {
    truckActions = supported & DriveControl::Actions;
    SetVisible(DriveControl::Actions & ~truckActions, false);
}

void UIButtonDriveHud::SetHudVisible(bool visible) {
    hudVisible = visible;
    if (hud) hud->Class("hidden", !visible);
    if (!visible) ReleaseAll();
    TruckDamageIndicator::OnDriveHudVisibility(visible);
}
void UIButtonDriveHud::SetPaused(bool now) {
    paused = now;
    if (hud) hud->Class("paused", now);
    if (now) ReleaseAll();
}
void UIButtonDriveHud::SetIcon(DriveControl control, Texture* icon) {
    if (!icon) return;
    icons[control] = icon;
    if (const auto element = Element(control)) element->Inline().BackgroundImage(icon);
}
void UIButtonDriveHud::EnableClass(DriveControl control, std::string cls, bool on) {
    if (const auto element = Element(control)) element->Class(cls, on);
    stateClasses[control][std::move(cls)] = on;
}

// ---- What is held

int UIButtonDriveHud::Steer() const { return steering ? steering->Value() : 0; }
int UIButtonDriveHud::Throttle() const { return throttle ? throttle->Value() : 0; }

void UIButtonDriveHud::SetInputEnabled(DriveControl pads, bool enabled) {
    inputDisabledControls = enabled ? inputDisabledControls & ~pads : inputDisabledControls | pads;
    if (steering) steering->InputEnabled = !Has(inputDisabledControls, DriveControl::Steering);
    if (throttle) throttle->InputEnabled = !Has(inputDisabledControls, DriveControl::Throttle);
}
void UIButtonDriveHud::ReleaseAll() {
    if (steering) steering->Release();
    if (throttle) throttle->Release();
    JoystickLeft.Recenter();
    JoystickRight.Recenter();
}
void UIButtonDriveHud::SetBlockedTaps(DriveControl controls) { blockedTaps = controls & ~DriveControl::Pause; }

void UIButtonDriveHud::Describe(Type<UIButtonDriveHud>& t) { t.Name("UIButtonDriveHud").Base<UXMLController>(); }

}  // namespace game
