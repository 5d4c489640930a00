#include "game/editor/trees/visible_on_screen_filter.h"

#include "engine/core/time.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::ObjectTrees {
namespace {

Bounds CalculateWorldBoundsSimple(const SceneObject& object) {
    if (const auto* renderer = object.Get<Renderer>(); renderer && renderer->Enabled()) return renderer->WorldBounds();
    if (const auto* custom = object.Get<LocalBounds>())
        return custom->m_localBounds.Through(object.GetTransform().LocalToWorld());
    return {object.GetTransform().Position(), Vec3::One()};
}

}  // namespace

bool VisibleOnScreenFilter::IsDue() const {
    const Camera* camera = ViewCamera::Active();
    if (!camera || Time::Unscaled() - _lastVisibilityRefreshTime < VisibilityRefreshInterval) return false;
    return !Near(camera->GetTransform().Position(), _lastCameraPosition) ||
           !Near(camera->GetTransform().Rotation(), _lastCameraRotation);
}

bool VisibleOnScreenFilter::Look(float panelEdge) {
    const Camera* camera = ViewCamera::Active();
    if (!camera) return false;
    _lastCameraPosition = camera->GetTransform().Position();
    _lastCameraRotation = camera->GetTransform().Rotation();
    _lastVisibilityRefreshTime = Time::Unscaled();
    toPicture_ = camera->Projection() * camera->View();
    const float cut = panelEdge > 0 && panelEdge < ScreenSize().x ? panelEdge : 0;
    _cachedPanelScreenRect = {cut, 0, ScreenSize().x - cut, ScreenSize().y};
    return true;
}

bool VisibleOnScreenFilter::IsObjectVisibleOptimized(const ObjectTreeItemData& item) {
    if (!item.GetObject()) return true;
    const auto [known, isNew] = _cachedWorldBounds.try_emplace(item.Id());
    if (isNew) known->second = CalculateWorldBoundsSimple(*item.GetObject());
    const Vec3 middle = ViewCamera::Active()->ToScreen(known->second.centre);
    return ViewCamera::Touches(toPicture_, known->second) && middle.z > 0 && _cachedPanelScreenRect.Contains(Flat(middle));
}

}  // namespace VYRGames::RuntimeEditor::ObjectTrees
