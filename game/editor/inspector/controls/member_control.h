#pragma once

#include "engine/types/member.h"
#include "game/editor/inspector/controls/inspector_control.h"

namespace game {

// Event handlers of a row. Each belongs to one of its targets.
template <class Signature> class BoundCallbacks {
public:
    using Callback = std::function<Signature>;

    void BindTarget(engine::Ref<IInspectable> target, Callback callback) {
        if (callback) callbacks_.emplace_back(target, std::move(callback));
    }
    void UnbindTarget(const engine::Ref<IInspectable>& target) {
        std::erase_if(callbacks_, [&](const auto& bound) { return bound.first == target; });
    }
    bool IsEmpty() const { return callbacks_.empty(); }
    // Returns a copy, since a handler may change the selection. In the order in which they were bound.
    engine::List<Callback> FindCallbacksForTarget(const engine::Ref<IInspectable>& target) const {
        engine::List<Callback> found;
        for (const auto& [owner, callback] : callbacks_)
            if (owner == target && owner) found.push_back(callback);
        return found;
    }

private:
    std::vector<std::pair<engine::Ref<IInspectable>, Callback>> callbacks_;
};

// A row that shows one member of its targets, and writes it to all that are active.
class InspectorMemberControl : public InspectorControl {
public:
    engine::Ref<canvas::Label> nameText;

    template <class T>
    static T& Create(const AssetKey& key, const engine::Member& member, const LanguageKey& name, engine::Transform& parent) {
        T& control = InspectorControl::Create<T>(key, parent);
        control.Bind(member, name);
        return control;
    }

    bool IsControlFor(const engine::Member& member) const final { return &member == member_; }

    // The target has to be registered. What "in use" means depends on the row: its knob is held, its field selected, its
    // popup open.
    void RegisterValueChangeCallback(IInspectable&, std::function<void()>);
    void RegisterInUseCallback(IInspectable&, std::function<void(bool)>);

    engine::Value GetFirstValue() const;  // empty: there is no target
    bool CompareValues() const;           // true: all targets have the same value

    // New values are pending until CommitChanges or RevertValue. These two also apply to values that other rows have
    // written.
    void SetValue(const engine::Value&);
    void ChangeValues(const std::function<engine::Value(const engine::Value& old)>&);
    void CommitChanges();
    void RevertValue();

    void OnStart() override;
    static void Describe(engine::Type<InspectorMemberControl>&);

protected:
    const engine::Member& Member() const { return *member_; }
    bool CanBind(IInspectable&) const;
    void TellInUse(bool);

    virtual void OnCancelPendingInput() {}  // called when an undo or redo is about to run
    void OnTargetBecameInactive(const engine::Ref<IInspectable>&) override;
    void OnTargetUnregistered(const engine::Ref<IInspectable>&) override;

private:
    void Bind(const engine::Member&, const LanguageKey& name);

    const engine::Member* member_ = nullptr;
    BoundCallbacks<void()> valueChangeCallbacks_;
    BoundCallbacks<void(bool)> inUseCallbacks_;
    // Targets that were told that they are in use. They are told of the end even if they aren't selected any more
    Targets toldInUse_;
};

}  // namespace game
