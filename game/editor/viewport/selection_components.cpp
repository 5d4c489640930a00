#include "game/editor/viewport/selection_components.h"

#include "engine/core/log.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void SelectableComponent::SetSelected(bool selected) {
    if (std::exchange(selected_, selected) != selected) OnSelectionChanged();
}

void SelectableComponent::OnStart() {
    onObjectStart.Raise(*this);
    if (Selection::IsSelected(&GetObject())) SetSelected(true);
}

void SelectableComponent::Describe(Type<SelectableComponent>& t) {
    t.Name("VYRGames.RuntimeEditor.SelectableComponent").Base<Behaviour>();
}

SelectionSet& SelectionSetProxy::Set() {
    if (!set_) set_ = SelectionSet::TryGetSelectionSet(selectionSetName);
    if (!set_ && allowCreateNewSet) set_ = &SelectionSet::RegisterNewSet(selectionSetName);
    if (!set_) {
        Log::Error("SelectionSetProxy failed to find selection set. Falling back to the main set.", this);
        set_ = &Selection::Set();
    }
    return *set_;
}

void SelectionSetProxy::OnAwake() {
    SelectionSet& set = Set();
    set.onObjectSelectionChanged.Add(this, &SelectionSetProxy::RelayObject);
    set.onSelectionChanged.Add(this, &SelectionSetProxy::RelayChange);
    set.onSelectionEmptiedOrPopulated.Add(this, &SelectionSetProxy::RelayPopulated);

    for (const Ref<SceneObject>& member : std::vector(set.Selected().begin(), set.Selected().end()))
        if (member) RelayObject(*member, true);
    RelayChange();
    RelayPopulated(set.AnyObjectsSelected());
}

void SelectionSetProxy::Describe(Type<SelectionSetProxy>& t) {
    using Proxy = SelectionSetProxy;
    t.Name("VYRGames.RuntimeEditor.SelectionSetProxy").Base<Behaviour>();
    t.Field("m_selectionSetName", &Proxy::selectionSetName);
    t.Field("m_allowCreateNewSet", &Proxy::allowCreateNewSet);
    t.Field("m_onObjectSelectionChanged", &Proxy::onObjectSelectionChanged);
    t.Field("m_onSelectionChanged", &Proxy::onSelectionChanged);
    t.Field("m_onEmptiedOrPopulated", &Proxy::onEmptiedOrPopulated);
    t.Method("SelectObject", [](Proxy& proxy, SceneObject* object) { proxy.Set().SelectObject(object); });
    t.Method("AddToSelection", [](Proxy& proxy, SceneObject* object) { return proxy.Set().AddToSelection(object); });
    t.Method("RemoveFromSelection",
             [](Proxy& proxy, SceneObject* object) { return proxy.Set().RemoveFromSelection(object); });
    t.Method("ClearSelection", [](Proxy& proxy) { proxy.Set().ClearSelection(); });
    t.Method("DestroySelectedObjects", [](Proxy& proxy) { proxy.Set().DestroySelectedObjects(); });
}

void SelectionChangeCallback::Describe(Type<SelectionChangeCallback>& t) {
    t.Name("VYRGames.RuntimeEditor.SelectionChangeCallback").Base<Behaviour>();
    t.Field("m_callback", &SelectionChangeCallback::callback);
}

}  // namespace game
