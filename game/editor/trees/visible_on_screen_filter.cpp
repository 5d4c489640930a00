#include "game/editor/trees/visible_on_screen_filter.h"

#include "engine/core/time.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace game {
namespace {

Bounds CalculateWorldBoundsSimple(const SceneObject& object) {
    if (const auto* renderer = object.Get<Renderer>(); renderer && renderer->Enabled()) return renderer->WorldBounds();
    if (const auto* custom = object.Get<LocalBounds>())
        return custom->localBounds.Through(object.GetTransform().LocalToWorld());
    return {object.GetTransform().Position(), Vec3::One()};
}

}  // namespace

bool VisibleOnScreenFilter::IsDue() const {
    const Camera* camera = ViewCamera::Active();
    if (!camera || Time::Unscaled() - lastVisibilityRefreshTime_ < VisibilityRefreshInterval) return false;
    return !Near(camera->GetTransform().Position(), lastCameraPosition_) ||
           !Near(camera->GetTransform().Rotation(), lastCameraRotation_);
}

bool VisibleOnScreenFilter::Look(float panelEdge) {
    const Camera* camera = ViewCamera::Active();
    if (!camera) return false;
    lastCameraPosition_ = camera->GetTransform().Position();
    lastCameraRotation_ = camera->GetTransform().Rotation();
    lastVisibilityRefreshTime_ = Time::Unscaled();
    toPicture_ = camera->Projection() * camera->View();
    const float cut = panelEdge > 0 && panelEdge < ScreenSize().x ? panelEdge : 0;
    cachedPanelScreenRect_ = {cut, 0, ScreenSize().x - cut, ScreenSize().y};
    return true;
}

bool VisibleOnScreenFilter::IsObjectVisibleOptimized(const ObjectTreeItemData& item) {
    if (!item.GetObject()) return true;
    const auto [known, isNew] = cachedWorldBounds_.try_emplace(item.Id());
    if (isNew) known->second = CalculateWorldBoundsSimple(*item.GetObject());
    const Vec3 middle = ViewCamera::Active()->ToScreen(known->second.centre);
    return ViewCamera::Touches(toPicture_, known->second) && middle.z > 0 && cachedPanelScreenRect_.Contains(Flat(middle));
}

}  // namespace game
