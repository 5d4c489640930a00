#include "game/screens/menus/motions.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/tween.h"

using namespace engine;

namespace game {

// ---- Things that move by themselves

void RotateUserProfile::OnUpdate() {
    GetTransform().SetLocalRotation(GetTransform().LocalRotation() *
                                    Quat::Euler({0, rotationsPerMinute * 6 * Time::Delta(), 0}));
}

void BillboardYLocked::OnLateUpdate() {
    const Camera* const camera = Camera::Main();
    if (!camera) return;
    const Vec3 away = (GetTransform().Position() - camera->GetTransform().Position()) * Vec3{1, 0, 1};
    if (Length(away) >= 0.01f) GetTransform().SetRotation(Quat::Look(away));
}

// ---- Things that the player moves

void ModelSpin::FollowFinger() {
    const auto fingers = Input::Touches();
    if (fingers.size() != 1) return;
    const Touch& finger = fingers[0];
    touchSpinActive_ = true;
    if (finger.phase == TouchPhase::Moved) staticTouchCount_ = 0, rotationSpeed_ = finger.delta * rotationRate;
    if (finger.phase == TouchPhase::Stationary) touchSpinActive_ = ++staticTouchCount_ <= 1;
    if (finger.phase == TouchPhase::Ended) touchSpinActive_ = std::exchange(staticTouchCount_, 0) == 0;
}

void ModelSpin::OnUpdate() {
    FollowFinger();
    if (!touchSpinActive_) return;
    GetTransform().SetRotation(Quat::Euler({rotationSpeed_.y, rotationSpeed_.x, 0}) * GetTransform().Rotation());
    rotationSpeed_ *= rotationDampening;
    touchSpinActive_ = std::max(rotationSpeed_.x * rotationSpeed_.x, rotationSpeed_.y * rotationSpeed_.y) >= 0.05f;
}

void ItemSwiper::OnStart() { panelLocation_ = GetTransform().LocalPosition(); }

void ItemSwiper::OnDrag(ui::canvas::PointerEvent& drag) {
    GetTransform().SetLocalPosition(panelLocation_ + Vec3{drag.position.x - drag.pressPosition.x, 0, 0});
}

void ItemSwiper::OnEndDrag(ui::canvas::PointerEvent&) {
    const float now = GetTransform().LocalPosition().x;
    const auto nearest =
        std::ranges::min_element(items, {}, [now](const auto& item) { return std::abs(now + item->LocalPosition().x); });
    if (nearest != items.end()) panelLocation_.x = -(*nearest)->LocalPosition().x;
    ui::MoveTo(GetTransform(), panelLocation_, {.seconds = 0.3f});
}

void RotateUserProfile::Describe(Type<RotateUserProfile>& t) {
    t.Name("RotateUserProfile").Base<Behaviour>();
    t.Field("rotationsPerMinute", &RotateUserProfile::rotationsPerMinute);
}

void BillboardYLocked::Describe(Type<BillboardYLocked>& t) { t.Name("BillboardYLocked").Base<Behaviour>(); }

void ModelSpin::Describe(Type<ModelSpin>& t) {
    t.Name("ModelSpin").Base<Behaviour>();
    t.Field("rotationRate", &ModelSpin::rotationRate);
    t.Field("rotationDampening", &ModelSpin::rotationDampening);
}

void ItemSwiper::Describe(Type<ItemSwiper>& t) {
    t.Name("ItemSwiper").Base<Behaviour>();
    t.Field("items", &ItemSwiper::items);
}

}  // namespace game
