#include "game/framework/scene/controls.h"

#include <cmath>

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/layout.h"
#include "engine/ui/canvas/scrolling.h"

using namespace engine;
namespace canvas = engine::ui::canvas;

namespace game {

void AffixToAndFill(canvas::RectTransform& rectangle, Transform& parent) {
    Transform& transform = rectangle.GetTransform();
    transform.SetParent(&parent, Keep::Local);
    transform.SetLocalScale(Vec3::One());
    transform.SetLocalPose({}, {});
    rectangle.Fill();
}

void FullyEnabled(canvas::Button& button, bool enabled, float defaultAlpha) {
    constexpr float kDimmed = 0.4f;
    button.SetEnabled(enabled);
    button.interactable = enabled;
    if (!button.target) return;
    for (canvas::Label* label : button.target->GetAll<canvas::Label>(Where::Below)) label->colour.a = enabled ? 1 : kDimmed;
    for (canvas::Image* image : button.target->GetAll<canvas::Image>(Where::Below))
        image->colour.a = enabled ? defaultAlpha : defaultAlpha * kDimmed;
}

bool IsEnabledActiveAndInteractable(const canvas::Selectable& control) {
    return control.ActiveAndEnabled() && control.IsInteractable();
}

// Follows the steps that the view itself will take, for a minute at most.
Vec2 PredictStoppingPosition(const canvas::Scrolling& view) {
    // kSlowest: units a second below which the view stops. kLongest: seconds.
    constexpr float kSlowest = 1, kLongest = 60;
    Vec2 place = view.content->Anchored();
    float& along = view.horizontal ? place.x : place.y;
    float speed = view.horizontal ? view.velocity.x : view.velocity.y;
    const auto step = float(Time::FixedStep());
    const float left = std::pow(view.deceleration, step);
    for (float seconds = 0; seconds < kLongest; seconds += step) {
        speed *= left;
        if (!(std::abs(speed) >= kSlowest)) break;
        along += speed * step;
    }
    return place;
}

Vec2 GetSnapToPositionToBringChildIntoView(const canvas::Scrolling& view, const canvas::RectTransform& child) {
    canvas::Canvas::UpdateAll();
    const Vec3 place = view.viewport->GetTransform().LocalPosition() + child.GetTransform().LocalPosition();
    return {-place.x, -place.y};
}

void ResetContentHeight(canvas::Scrolling& view, float height) {
    view.content->SetSizeDelta({view.content->SizeDelta().x, height});
    canvas::RebuildLayout(*view.content);
    canvas::Canvas::UpdateAll();
}

}  // namespace game
