#pragma once

#include <string>

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/editor/viewport/selection.h"

// What lets a template follow a selection.
namespace game {

// Stands for a set by its name, and passes the set's events on. When it awakes, it tells how things stand.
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

}  // namespace game
