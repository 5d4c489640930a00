#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/editor/entities/runtime_editor_events.h"

// Components with which templates can follow and control the editor without code.
namespace game {

class PlayModeEvents final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> onStateChanged;
    engine::WiredEvent<> onPlayStart, onPlayEnd;

    void OnAwake() override;
    static void Describe(engine::Type<PlayModeEvents>&);

private:
    void Relay(bool playing);
};

class SelectionEvents final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> onHasSelectionChange;
    engine::WiredEvent<> onSelectedObjectChanged;  // the first selected object has changed
    engine::WiredEvent<> onSelectionChanged, initialSelectionEvents;
    // Raised twice: with true before this component starts to listen, and with false afterwards
    engine::WiredEvent<bool> preSelectionEvents;

    void OnAwake() override;
    static void Describe(engine::Type<SelectionEvents>&);

private:
    void OnHasSelection(bool any) { onHasSelectionChange.Raise(any); }
    void OnSelectionChanged();

    engine::Ref<engine::SceneObject> first_;
};

class UndoInvokeHelper final : public engine::Behaviour {
public:
    static void Describe(engine::Type<UndoInvokeHelper>&);
};

}  // namespace game
