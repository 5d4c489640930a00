#include "game/editor/handles/tagged_visibility.h"

#include <algorithm>

#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

SceneObject* FirstWithTag(const std::string& tag) {  // Find::ByTag doesn't find inactive objects
    if (tag.empty()) return nullptr;
    for (const Transform* each : Find::All<Transform>(Inactive::Include))
        if (each->GetObject().HasTag(tag)) return &each->GetObject();
    return nullptr;
}

}  // namespace

void SceneObjectVisibilityToggleHandle::OnAwake() {
    SelectionHandleBase::OnAwake();
    target_ = FirstWithTag(targetTag);
}

void SceneObjectVisibilityToggleHandle::OnEnable() {
    SelectionHandleBase::OnEnable();
    RefreshIcons();
}

void SceneObjectVisibilityToggleHandle::OnPressed() {
    if (!target_) return;
    target_->SetActive(!target_->ActiveSelf());
    RefreshIcons();
}

void SceneObjectVisibilityToggleHandle::RefreshIcons() const {
    const bool visible = target_ && target_->ActiveSelf();
    if (iconVisible) iconVisible->SetActive(visible);
    if (iconHidden) iconHidden->SetActive(!visible);
}

void SceneObjectVisibilityToggleHandle::Describe(Type<SceneObjectVisibilityToggleHandle>& t) {
    t.Name("KRB.RuntimeEditor.SceneObjectVisibilityToggleHandle").Base<SelectionHandleBase>();
    t.Field("m_targetTag", &SceneObjectVisibilityToggleHandle::targetTag);
    t.Field("m_iconVisible", &SceneObjectVisibilityToggleHandle::iconVisible);
    t.Field("m_iconHidden", &SceneObjectVisibilityToggleHandle::iconHidden);
}

void HideTagWhileSourcesInactive::OnAwake() { target_ = FirstWithTag(targetTag); }

void HideTagWhileSourcesInactive::OnLateUpdate() {
    if (!target_ || !target_->ActiveSelf()) return;
    const auto isActive = [](const Ref<SceneObject>& source) { return source && source->ActiveInHierarchy(); };
    if (std::ranges::none_of(sources, isActive)) target_->SetActive(false);
}

void HideTagWhileSourcesInactive::Describe(Type<HideTagWhileSourcesInactive>& t) {
    t.Name("KRB.RuntimeEditor.HideTagWhileSourcesInactive").Base<Behaviour>();
    t.Field("m_targetTag", &HideTagWhileSourcesInactive::targetTag);
    t.Field("m_sources", &HideTagWhileSourcesInactive::sources);
}

}  // namespace game
