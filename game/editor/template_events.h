#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/editor/entities/runtime_editor_events.h"

// Components that let templates follow the editor and call it, without code of their own.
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
    engine::WiredEvent<bool> preSelectionEvents;  // once: on before it begins to listen, off after that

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
