#include "game/editor/placement/asset_drag_activator.h"

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void AssetDragActivatorBase::StartDrag(SpawnableAssetMetadata& data, int pointerId) {
    if (drag_) return Log::Warning("A drag event is already in progress.", this);
    const auto pointer =
        pointerId < 0 ? PointerDescription::MouseLeft : PointerDescription::GetTouchPointerDescription(pointerId);
    drag_ = Drag{&data, pointerId, int(Time::Frame()), PointerToken::Create(pointer)};
    lastPickedAsset = &data;
    OnStartDrag(data);
    onDragStarted.Raise(&data);
}

void AssetDragActivatorBase::UpdateDragPosition(Vec2 screen) {
    if (!ExpectsDrag()) return;
    drag_->rawInputPos = screen;
    drag_->rawDragPos = ProcessDragPointer(drag_->dragPointerId, screen);
    drag_->interpolatedDragPos = DragScreenPos();
    onDragUpdate.Raise(drag_->rawDragPos);
    if (drag_->dragPointerId >= 0) PropPlacementReticule::ShowSharedReticule(drag_->rawDragPos);
}

Vec2 AssetDragActivatorBase::ProcessDragPointer(int pointerId, Vec2 screen) {
    if (pointerId < 0) return screen;
    // how far the object is held above the finger at the bottom of the screen; half as far at the top
    constexpr float kLiftInches = 5 / 25.4f;
    const float height = ScreenSize().y;
    return {screen.x, std::min(screen.y + Screen::Dpi() * kLiftInches * Clamp01(1 - screen.y / height / 2), height)};
}

void AssetDragActivatorBase::OnLateUpdate() {
    if (!drag_ || !drag_->interpolatedDragPos) return;
    const Vec2 share = ScreenSize() * (Time::UnscaledDelta() * 0.01f), from = DragScreenPos(), to = drag_->rawDragPos;
    drag_->interpolatedDragPos = Vec2{Lerp(from.x, to.x, share.x), Lerp(from.y, to.y, share.y)};
}

void AssetDragActivatorBase::EndDrag(bool cancelled) {
    if (!ExpectsDrag()) return;
    PropPlacementReticule::HideSharedReticule();
    // the object lands where the player let go, and not where its smoothed motion has got to
    drag_->interpolatedDragPos = drag_->rawDragPos;
    ClearAfter([&] {
        OnEndDrag(cancelled);
        onDragEnded.Raise();
    });
}

bool AssetDragActivatorBase::TakeBack() {
    for (AssetDragActivatorBase* activator : Find::All<AssetDragActivatorBase>()) {
        if (!activator->IsDragging()) continue;
        if (Input::Pressed(Key::Escape) || Input::Pressed(Key::PadB)) activator->EndDrag(true);
        return true;
    }
    return false;
}

void AssetDragActivatorBase::TapActivate(SpawnableAssetMetadata& data) {
    ClearAfter([&] {
        if (SupportTapToActivateProp()) OnTapActivate(data);
    });
}

void AssetDragActivatorBase::OnApplicationFocus(bool focused) {
    if (!focused && drag_) EndDrag(true);
}

bool AssetDragActivatorBase::ExpectsDrag() const {
    if (!drag_) Log::Warning("No drag event in progress.", this);
    return drag_.has_value();
}

void AssetDragActivatorBase::ClearAfter(const std::function<void()>& work) {
    try {
        work();
    } catch (...) {
        ClearDragState();
        throw;
    }
    ClearDragState();
}

void AssetDragActivatorBase::Describe(Type<AssetDragActivatorBase>& t) {
    t.Name("VYRGames.RuntimeEditor.AssetDragActivatorBase").Base<Behaviour>();
    t.Field("m_onDragStarted", &AssetDragActivatorBase::onDragStarted);
    t.Field("m_onDragUpdate", &AssetDragActivatorBase::onDragUpdate);
    t.Field("m_onDragEnded", &AssetDragActivatorBase::onDragEnded);
}

void PropPlacementReticule::ShowSharedReticule(Vec2 screen) {
    if (!sharedInstance_)
        sharedInstance_ =
            Assets::Instantiate("RuntimeEditor/ReticuleCanvas").Get<PropPlacementReticule>(Where::Below, Inactive::Include);
    sharedInstance_->UpdateState(screen, true);
}

void PropPlacementReticule::HideSharedReticule() {
    if (sharedInstance_) sharedInstance_->GetObject().SetActive(false);
}

void PropPlacementReticule::SetScreenPosition(Vec2 screen) { GetTransform().SetPosition(OnCanvas(screen)); }

void PropPlacementReticule::UpdateState(Vec2 screen, bool active) {
    GetObject().SetActive(active);
    SetScreenPosition(screen);
}

void PropPlacementReticule::Describe(Type<PropPlacementReticule>& t) {
    t.Name("VYRGames.RuntimeEditor.PropPlacementReticule").Base<Behaviour>();
    t.Method("SetScreenPosition", &PropPlacementReticule::SetScreenPosition);
    t.Method("UpdateStateFromPointerRaycast", &PropPlacementReticule::UpdateStateFromPointerRaycast);
}

}  // namespace game
