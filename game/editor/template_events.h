#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/editor/entities/runtime_editor_events.h"

// Components that let templates follow the editor and call it, without code of their own.
namespace VYRGames::RuntimeEditor {

class PlayModeEvents final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> m_onStateChanged;
    engine::WiredEvent<> m_onPlayStart, m_onPlayEnd;

    void OnAwake() override;
    static void Describe(engine::Type<PlayModeEvents>&);

private:
    void Relay(bool playing);
};

class SelectionEvents final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> m_onHasSelectionChange;
    engine::WiredEvent<> m_onSelectedObjectChanged;  // the first of them is another one
    engine::WiredEvent<> m_onSelectionChanged, m_initialSelectionEvents;

    void OnAwake() override;
    static void Describe(engine::Type<SelectionEvents>&);

private:
    void OnHasSelection(bool any) { m_onHasSelectionChange.Raise(any); }
    void OnSelectionChanged();

    engine::Ref<engine::SceneObject> first_;
};

class UndoInvokeHelper final : public engine::Behaviour {
public:
    static void Describe(engine::Type<UndoInvokeHelper>&);
};

}  // namespace VYRGames::RuntimeEditor
