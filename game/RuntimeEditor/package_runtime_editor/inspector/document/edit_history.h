#pragma once

#include <functional>

#include "engine/types/member.h"
#include "game/RuntimeEditor/package_runtime_editor/inspector/base_inspectable_data.h"

namespace VYRGames::RuntimeEditor::Inspector {

// The member that a row in a document edits. Its edits have a history of their own, apart from the level editor's.
struct BoundMember {
    engine::Ref<IInspectable> obj;
    const engine::Member* member;
    std::function<void()> onValueChange;

    engine::Value Get() const { return obj ? member->Get(obj) : member->Type().Default(); }
    void Write(const engine::Value&) const;   // and applies it. Nothing happens when the object is gone
    void Commit(const engine::Value&) const;  // Write, and PushEditHistory

    // Edits of one member that follow each other within a second become one.
    void PushEditHistory(const engine::Value& before, const engine::Value& after) const;
};

}  // namespace VYRGames::RuntimeEditor::Inspector
