#pragma once

#include "engine/scene/scene_tree.h"

namespace engine {

// Calls `visit` for the components that a look-up finds, in its order, until it returns true. Tells whether it did. What
// lies below an inactive object is skipped, unless the look-up starts there.
template <class F> bool VisitHere(const SceneObject& object, const F& visit) {
    for (Component* component : SceneTree::Components(object))
        if (!component->IsRetired() && visit(*component)) return true;
    return false;
}
template <class F> bool VisitBelow(const SceneObject& object, Inactive inactive, const F& visit) {
    if (VisitHere(object, visit)) return true;
    for (const Transform* child : object.GetTransform().Children()) {
        const SceneObject& below = child->GetObject();
        if ((inactive == Inactive::Include || below.ActiveSelf()) && VisitBelow(below, inactive, visit)) return true;
    }
    return false;
}
template <class F> bool VisitAbove(const SceneObject& object, Inactive inactive, const F& visit) {
    if (VisitHere(object, visit)) return true;
    for (const Transform* above = object.GetTransform().Parent(); above; above = above->Parent()) {
        const SceneObject& parent = above->GetObject();
        if ((inactive == Inactive::Include || parent.ActiveSelf()) && VisitHere(parent, visit)) return true;
    }
    return false;
}
template <class F> bool Visit(const SceneObject& object, Where where, Inactive inactive, const F& visit) {
    switch (where) {
        case Where::Below: return VisitBelow(object, inactive, visit);
        case Where::Above: return VisitAbove(object, inactive, visit);
        default: return VisitHere(object, visit);
    }
}

}  // namespace engine
