#pragma once

#include <functional>

#include <vector>
#include "engine/types/member.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/inspector_api.h"

namespace game {

// The member that a row in a document edits. Its edits have a history of their own, apart from the level editor's.
struct BoundMember {
    engine::Ref<IInspectable> obj;
    const engine::Member* member;
    std::function<void()> onValueChange;

    engine::Value Get() const { return obj ? member->Get(obj) : member->Type().Default(); }
    // also calls the callback, and applies what that changes. Does nothing if the object is gone
    void Write(const engine::Value&) const;
    void Commit(const engine::Value&) const;  // writes the value, and adds the edit to the history

    // For edits that are written in several steps: take a snapshot before, and pass it to PushEditHistory afterwards.
    // Whatever the callback changes on the object belongs to the edit. Edits of the same member within a second become one.
    using State = std::vector<MemberEdit>;
    State Snapshot() const;
    State SnapshotAll() const;  // also saves all other data of the object, for buttons, which may change any of it
    void PushEditHistory(State before) const;
    void Restore(const State&) const;

    static inline constinit engine::Event<const IInspectable&> onWritten;
};

}  // namespace game
