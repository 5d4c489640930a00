#pragma once

#include <string>

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/editor/viewport/selection.h"

// Components with which templates follow the selection.
namespace game {

// Knows whether its object is selected, even if it was added while the object was selected already.
class SelectableComponent : public engine::Behaviour, public ISelectionCallbackReceiver {
public:
    static inline constinit engine::Event<SelectableComponent&> onObjectStart;

    bool Selected() const { return selected_; }
    void SetSelected(bool) override;
    void OnStart() override;

    static void Describe(engine::Type<SelectableComponent>&);

protected:
    virtual void OnSelectionChanged() {}

private:
    bool selected_ = false;
};

// Stands for a set by its name, and passes the set's events on. When it awakes, it raises them for what is selected already.
class SelectionSetProxy final : public engine::Behaviour {
public:
    std::string selectionSetName;
    bool allowCreateNewSet = false;
    engine::WiredEvent<engine::SceneObject*, bool> onObjectSelectionChanged;
    engine::WiredEvent<> onSelectionChanged;
    engine::WiredEvent<bool> onEmptiedOrPopulated;

    SelectionSet& Set();  // fixed at the first call; the main set, if there is none of that name

    void OnAwake() override;

    static void Describe(engine::Type<SelectionSetProxy>&);

private:
    void RelayObject(engine::SceneObject& object, bool selected) { onObjectSelectionChanged.Raise(&object, selected); }
    void RelayChange() { onSelectionChanged.Raise(); }
    void RelayPopulated(bool populated) { onEmptiedOrPopulated.Raise(populated); }

    SelectionSet* set_ = nullptr;
};

inline SelectionSet& GetSelectionSetOrFallback(const engine::Ref<SelectionSetProxy>& proxy) {
    return proxy ? proxy->Set() : Selection::Set();
}

class SelectionChangeCallback final : public engine::Behaviour {
public:
    engine::WiredEvent<> callback;  // raised at each change of the main selection

    void OnAwake() override { Selection::OnSelectionChanged.Add(this, &SelectionChangeCallback::Relay); }

    static void Describe(engine::Type<SelectionChangeCallback>&);

private:
    void Relay() { callback.Raise(); }
};

}  // namespace game
