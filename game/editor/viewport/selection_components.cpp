#include "game/editor/viewport/selection_components.h"

#include "engine/core/log.h"
#include "engine/types/type.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {

void SelectableComponent::SetSelected(bool selected) {
    if (std::exchange(m_selected, selected) != selected) OnSelectionChanged();
}

void SelectableComponent::OnStart() {
    OnObjectStart.Raise(*this);
    if (Selection::IsSelected(&GetObject())) SetSelected(true);
}

void SelectableComponent::Describe(Type<SelectableComponent>& t) {
    t.Name("VYRGames.RuntimeEditor.SelectableComponent").Base<Behaviour>();
}

SelectionSet& SelectionSetProxy::Set() {
    if (!m_set) m_set = SelectionSet::TryGetSelectionSet(m_selectionSetName);
    if (!m_set && m_allowCreateNewSet) m_set = &SelectionSet::RegisterNewSet(m_selectionSetName);
    if (!m_set) {
        Log::Error("SelectionSetProxy failed to find selection set. Falling back to the main set.", this);
        m_set = &Selection::Set();
    }
    return *m_set;
}

void SelectionSetProxy::OnAwake() {
    SelectionSet& set = Set();
    set.OnObjectSelectionChanged.Add(this, &SelectionSetProxy::RelayObject);
    set.OnSelectionChanged.Add(this, &SelectionSetProxy::RelayChange);
    set.OnSelectionEmptiedOrPopulated.Add(this, &SelectionSetProxy::RelayPopulated);

    for (const Ref<SceneObject>& member : std::vector(set.Selected().begin(), set.Selected().end()))
        if (member) RelayObject(*member, true);
    RelayChange();
    RelayPopulated(set.AnyObjectsSelected());
}

void SelectionSetProxy::Describe(Type<SelectionSetProxy>& t) {
    using Proxy = SelectionSetProxy;
    t.Name("VYRGames.RuntimeEditor.SelectionSetProxy").Base<Behaviour>();
    t.Field("m_selectionSetName", &Proxy::m_selectionSetName);
    t.Field("m_allowCreateNewSet", &Proxy::m_allowCreateNewSet);
    t.Field("m_onObjectSelectionChanged", &Proxy::m_onObjectSelectionChanged);
    t.Field("m_onSelectionChanged", &Proxy::m_onSelectionChanged);
    t.Field("m_onEmptiedOrPopulated", &Proxy::m_onEmptiedOrPopulated);
    t.Method("SelectObject", [](Proxy& proxy, SceneObject* object) { proxy.Set().SelectObject(object); });
    t.Method("AddToSelection", [](Proxy& proxy, SceneObject* object) { return proxy.Set().AddToSelection(object); });
    t.Method("RemoveFromSelection",
             [](Proxy& proxy, SceneObject* object) { return proxy.Set().RemoveFromSelection(object); });
    t.Method("ClearSelection", [](Proxy& proxy) { proxy.Set().ClearSelection(); });
    t.Method("DestroySelectedObjects", [](Proxy& proxy) { proxy.Set().DestroySelectedObjects(); });
}

void SelectionChangeCallback::Describe(Type<SelectionChangeCallback>& t) {
    t.Name("VYRGames.RuntimeEditor.SelectionChangeCallback").Base<Behaviour>();
    t.Field("m_callback", &SelectionChangeCallback::m_callback);
}

}  // namespace VYRGames::RuntimeEditor
