#include "game/driving/hud/drive_hud.h"

#include <bit>

#include "engine/assets/assets.h"
#include "engine/render/render_texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/doc/shown.h"
#include "game/driving/hud/damage_indicator.h"
#include "game/driving/hud/failure_feed.h"
#include "game/driving/hud/split_pad.h"

using namespace engine;

namespace game {
namespace {

constexpr int kHudOrder = 150;  // the HUD's place in the order of the documents on the screen

struct Named {
    DriveControl control;
    const char* element;
    Event<> UIButtonDriveHud::* tapped = nullptr;
};
constexpr Named kElements[] = {
    {DriveControl::Camera, "button-camera", &UIButtonDriveHud::cameraTapped},
    {DriveControl::Respawn, "button-respawn", &UIButtonDriveHud::respawnTapped},
    {DriveControl::Respawn, "respawn-advice", &UIButtonDriveHud::respawnTapped},  // its words can be pressed, too
    {DriveControl::RearSteer, "button-rear-steer", &UIButtonDriveHud::rearSteerTapped},
    {DriveControl::Repair, "button-repair", &UIButtonDriveHud::repairTapped},
    {DriveControl::Fire, "button-fire", &UIButtonDriveHud::fireTapped},
    {DriveControl::Exhaust, "button-exhaust", &UIButtonDriveHud::exhaustTapped},
    {DriveControl::PatrolLight, "button-patrol-light", &UIButtonDriveHud::patrolLightTapped},
    {DriveControl::Pause, "button-pause", &UIButtonDriveHud::pauseTapped},
    {DriveControl::Screenshot, "button-screenshot", &UIButtonDriveHud::screenshotTapped},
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
    docHost_ = &SceneObject::Create("UIButtonDriveHud_UIDoc", &GetTransform());
    return &docHost_->Add<doc::Document>();
}
doc::PanelSettings* UIButtonDriveHud::CreatePanelSettings() { return &UIPanelSettingsFactory::CreateHud(kHudOrder); }
void UIButtonDriveHud::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/UIButtonDriveHud");
}

bool UIButtonDriveHud::WireUI(doc::Element& root) {
    hud_ = root.Find("drive-hud");
    if (!hud_) return false;
    WireCallback<doc::GeometryChanged>(hud_, [this](doc::GeometryChanged& e) {
        hud_->Class("narrow", e.now.width < float(UIPanelSettingsFactory::HudReferenceResolution.width));
        hud_->Class("below-score", e.now.width < kRoomBesideScore);
    });
    steering_ = hud_->Find<SplitPad>("button-steering");
    throttle_ = hud_->Find<SplitPad>("button-throttle");
    WirePad(steering_, steerChanged);
    WirePad(throttle_, throttleChanged);
    WireArrow();
    for (const Named& named : kElements)
        if (named.tapped)
            WireClickable(hud_->Find(named.element), [this, named] {
                if (named.control != DriveControl::Pause) {
                    tapped.Raise(named.control);
                    if (Has(blockedTaps_, named.control)) return;
                }
                (this->*named.tapped).Raise();
            });
    joystickLeft.Attach(hud_->Find("joystick-left"), hud_->Find("joystick-left-thumb"));
    joystickRight.Attach(hud_->Find("joystick-right"), hud_->Find("joystick-right-thumb"));
    TrackUnwire([this] {
        joystickLeft.Unwire();
        joystickRight.Unwire();
    });
    TrackUnwire(TruckDamageIndicator::Mount(*hud_));
    TrackUnwire(TruckFailureFeed::Mount(*hud_));
    ApplyAll();
    return true;
}
void UIButtonDriveHud::WirePad(const doc::Ptr<SplitPad>& pad, Event<int>& changed) {
    if (!pad) return;
    auto listening = std::make_shared<Subscription>(pad->valueChanged.Add([&changed](int value) { changed.Raise(value); }));
    TrackUnwire([listening] { listening->End(); });
}
void UIButtonDriveHud::OnUnwire() {
    Destroy(docHost_.Get());
    Destroy(arrowTexture_.Get());
}

doc::Ptr<doc::Element> UIButtonDriveHud::Element(DriveControl control) const {
    if (hud_)
        for (const Named& named : kElements)
            if (named.control == control) return hud_->Find(named.element);
    return nullptr;
}

std::vector<Rect> UIButtonDriveHud::ButtonsCover() const {
    std::vector<std::string_view> buttons;
    for (const Named& named : kElements)
        if (named.tapped) buttons.push_back(named.element);
    return hud_ ? doc::CoveredBy(*hud_, buttons) : std::vector<Rect>();
}

// ---- What is shown

void UIButtonDriveHud::ApplyAll() {
    hud_->Class("hidden", !hudVisible_);
    SetPaused(paused_);
    EachControl(DriveControl::All, [this](DriveControl control) { ApplyVisible(control); });
    ApplyArrow();
    Advise(std::move(advice_));
    SetInputEnabled(DriveControl::None, true);
    for (const auto& [control, icon] : icons_) SetIcon(control, icon.Get());
    for (const auto& [control, classes] : stateClasses_)
        if (const auto element = Element(control))
            for (const auto& [cls, on] : classes) element->Class(cls, on);
}

void UIButtonDriveHud::ApplyVisible(DriveControl control) {
    const bool hide = !IsVisible(control);
    if (control == DriveControl::JoystickLeft) return joystickLeft.Hide(hide);
    if (control == DriveControl::JoystickRight) return joystickRight.Hide(hide);
    const auto element = Element(control);
    if (!element) return;
    element->Class(Has(DriveControl::Failures, control) ? "suppressed" : "hidden", hide);
    if (auto* pad = dynamic_cast<SplitPad*>(element.get()); pad && hide) pad->Release();
}

void UIButtonDriveHud::SetVisible(DriveControl controls, bool visible) {
    if (Has(controls, DriveControl::Respawn)) controls = controls | DriveControl::RearSteer;
    if (visible) {
        controls = controls & ~(DriveControl::Actions & ~truckActions_);
        hiddenControls_ = hiddenControls_ & ~controls;
    } else {
        hiddenControls_ = hiddenControls_ | controls;
    }
    if (hud_) EachControl(controls, [this](DriveControl control) { ApplyVisible(control); });
}
void UIButtonDriveHud::ShowOnly(DriveControl controls) {
    SetVisible(DriveControl::All, false);
    SetVisible(controls, true);
}
void UIButtonDriveHud::SetTruckActions(DriveControl supported) {
    truckActions_ = supported & DriveControl::Actions;
    SetVisible(DriveControl::Actions & ~truckActions_, false);
}

void UIButtonDriveHud::SetHudVisible(bool visible) {
    hudVisible_ = visible;
    if (hud_) hud_->Class("hidden", !visible);
    if (!visible) ReleaseAll();
    TruckDamageIndicator::OnDriveHudVisibility(visible);
}
void UIButtonDriveHud::SetPaused(bool now) {
    paused_ = now;
    if (hud_) hud_->Class("paused", now);
    if (now) ReleaseAll();
}
void UIButtonDriveHud::SetIcon(DriveControl control, Texture* icon) {
    if (!icon) return;
    icons_[control] = icon;
    if (const auto element = Element(control)) element->Inline().BackgroundImage(icon);
}
bool UIButtonDriveHud::Works(DriveControl control) const {
    const auto element = Element(control);
    return element && IsVisible(control) && element->Enabled() && !element->Has("script-hidden") &&
           !Has(blockedTaps_, control);
}
void UIButtonDriveHud::Advise(std::string words) {
    advice_ = std::move(words);
    if (!hud_) return;
    hud_->Find("advice")->Class("hidden", advice_.empty());
    if (!advice_.empty()) hud_->Find<doc::Label>("respawn-advice")->Set(advice_);
}
void UIButtonDriveHud::EnableClass(DriveControl control, std::string cls, bool on) {
    if (const auto element = Element(control)) element->Class(cls, on);
    stateClasses_[control][std::move(cls)] = on;
}

// ---- What the player holds

int UIButtonDriveHud::Steer() const { return steering_ ? steering_->Value() : 0; }
int UIButtonDriveHud::Throttle() const { return throttle_ ? throttle_->Value() : 0; }

void UIButtonDriveHud::SetInputEnabled(DriveControl pads, bool enabled) {
    inputDisabledControls_ = enabled ? inputDisabledControls_ & ~pads : inputDisabledControls_ | pads;
    if (steering_) steering_->inputEnabled = !Has(inputDisabledControls_, DriveControl::Steering);
    if (throttle_) throttle_->inputEnabled = !Has(inputDisabledControls_, DriveControl::Throttle);
}
void UIButtonDriveHud::ReleaseAll() {
    if (steering_) steering_->Release();
    if (throttle_) throttle_->Release();
    joystickLeft.Recenter();
    joystickRight.Recenter();
}
void UIButtonDriveHud::SetBlockedTaps(DriveControl controls) { blockedTaps_ = controls & ~DriveControl::Pause; }

void UIButtonDriveHud::Describe(Type<UIButtonDriveHud>& t) { t.Name("UIButtonDriveHud").Base<UXMLController>(); }

}  // namespace game
