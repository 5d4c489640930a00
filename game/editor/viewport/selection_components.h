#pragma once

#include <string>

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/editor/viewport/selection.h"

// What lets a template follow a selection.
namespace VYRGames::RuntimeEditor {

// Knows whether its object is selected, also when it came to an object that was so already.
class SelectableComponent : public engine::Behaviour, public ISelectionCallbackReceiver {
public:
    static inline constinit engine::Event<SelectableComponent&> OnObjectStart;

    bool Selected() const { return m_selected; }
    void SetSelected(bool) override;
    void OnStart() override;

    static void Describe(engine::Type<SelectableComponent>&);

protected:
    virtual void OnSelectionChanged() {}

private:
    bool m_selected = false;
};

// Stands for a set by its name, and passes the set's events on. When it awakes, it tells how things stand.
class SelectionSetProxy final : public engine::Behaviour {
public:
    std::string m_selectionSetName;
    bool m_allowCreateNewSet = false;
    engine::WiredEvent<engine::SceneObject*, bool> m_onObjectSelectionChanged;
    engine::WiredEvent<> m_onSelectionChanged;
    engine::WiredEvent<bool> m_onEmptiedOrPopulated;

    SelectionSet& Set();  // fixed at the first call; the main set, if there is none of that name

    void OnAwake() override;

    static void Describe(engine::Type<SelectionSetProxy>&);

private:
    void RelayObject(engine::SceneObject& object, bool selected) { m_onObjectSelectionChanged.Raise(&object, selected); }
    void RelayChange() { m_onSelectionChanged.Raise(); }
    void RelayPopulated(bool populated) { m_onEmptiedOrPopulated.Raise(populated); }

    SelectionSet* m_set = nullptr;
};

inline SelectionSet& GetSelectionSetOrFallback(const engine::Ref<SelectionSetProxy>& proxy) {
    return proxy ? proxy->Set() : Selection::Set();
}

class SelectionChangeCallback final : public engine::Behaviour {
public:
    engine::WiredEvent<> m_callback;  // at each change of the main selection

    void OnAwake() override { Selection::OnSelectionChanged.Add(this, &SelectionChangeCallback::Relay); }

    static void Describe(engine::Type<SelectionChangeCallback>&);

private:
    void Relay() { m_callback.Raise(); }
};

}  // namespace VYRGames::RuntimeEditor
