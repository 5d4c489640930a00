#pragma once

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

#include "engine/physics/body.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/codec.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/editor/play_mode.h"
#include "game/editor/scopes/scene_scopes.h"
#include "game/editor/undo/undo_manager.h"
#include "game/multiplayer/worlds/world_peer.h"
#include "game/qa/levels/world_builder.h"

namespace game {

// A builder who has the world before them: with a real scene, the editor's undo steps, and loose things that somebody drives
// into while nobody here builds. There can be one in a process.
class SceneBuilder {
public:
    // Plots lie in a row, so most of what is built here has to do with one.
    SceneBuilder(int player, std::mt19937& random) : random_(random), builder_(player, {110, 0, 25}) {}
    ~SceneBuilder() { Leave(); }

    void Enter(WorldPeer& peer) {
        BuildSceneScopes::MarkLoadedAsBaseContent();
        for (const auto& [id, tree] : peer.store->record.Trees()) peer.toShow.insert(id);
        Edit();
    }
    void Leave() {
        showing_.Stop();
        if (!isHere_) return;
        if (isEditing_) Drive();
        isHere_ = false;
        while (auto* entity = engine::Find::First<RuntimeEntityBase>(engine::Inactive::Include))
            engine::DestroyNow(&entity->GetObject());
    }

    // As BuildDirector does each frame.
    void Show(WorldPeer& peer) {
        if (!isEditing_) peer.toShow.merge(BuildSceneScopes::TakePassedOver());
        if (showing_.Done() && peer.HasToShow()) showing_ = BuildSceneScopes::Show(peer.TakeToShow());
    }
    bool IsShowing() const { return !showing_.Done(); }

    void Edit() {
        if (std::exchange(isEditing_, true)) return;
        isHere_ = true;
        RuntimeEditorPlayMode::NotifyWantsToResetPlayModeChanges();
        DynamicPropResetter::HoldAll(true);
        BuildSceneScopes::TakeLocalChanges();
        BuildSceneScopes::isBuilding = true;
        UndoManager::ClearBuffers();
        known_.clear(), done_.clear(), undone_.clear();
    }
    // What stands here is knocked about. None of that may ever reach the others.
    WorldTrees Drive() {
        WorldTrees last = Push();
        isEditing_ = BuildSceneScopes::isBuilding = false;
        DynamicPropResetter::HoldAll(false);
        return last;
    }
    void KnockThingsAbout() {
        if (isEditing_) return;
        for (engine::Body* body : engine::Find::All<engine::Body>())
            if (!body->Kinematic()) body->SetVelocity({float(random_() % 20) - 10, 5, 3});
    }
    bool IsEditing() const { return isEditing_; }

    void Change() {
        Watch([this] { WorldBuilder::NotePlacing(builder_.Change()); });
    }
    void Undo() { Watch(&UndoManager::Undo); }
    WorldTrees Push() {
        const std::set<ObjectId> touched = std::exchange(touched_, {});
        WorldTrees changes = BuildSceneScopes::TakeChangesOf(touched);
        const State now = Look();
        for (const WorldTree& change : changes)
            for (const TreeId id : change.took)
                if (!now.contains(id) && !removed_.contains(id))
                    ADD_FAILURE() << "The game says that its player has deleted " << id;
        return changes;
    }

private:
    struct Thing {
        std::string name;
        engine::Vec3 place;  // in its group
        bool isGroup;
        bool operator==(const Thing&) const = default;
    };
    using State = std::map<TreeId, Thing>;

    template <class F> void Watch(F change) {
        const State before = Look();
        const engine::Bytes all = LookClosely();
        isReversal_ = false, pressed_ = nullptr, hasNothingLeft_ = false;
        change();
        if (pressed_ && !hasNothingLeft_ && LookClosely() == all)
            ADD_FAILURE() << "A press has done nothing, and not said so: " << pressed_->ToString();
        if (hasNothingLeft_ && LookClosely() != all)
            ADD_FAILURE() << "A step of others' has done something: " << pressed_->ToString();
        const State now = Look();
        for (const auto& [id, thing] : before) {
            if (now.contains(id)) continue;
            removed_.insert(id);
            const auto known = known_.find(id);
            // To take back a grouping ends the group, whoever has moved it since. What was in it stays.
            if (isReversal_ && !thing.isGroup && (known == known_.end() || known->second != thing))
                ADD_FAILURE() << "To take a step back has deleted what somebody else has changed: " << thing.name;
            known_[id] = thing;
        }
        for (const auto& [id, thing] : now)
            if (const auto was = before.find(id); was == before.end() || was->second != thing) known_[id] = thing;
    }

    // Each press belongs to one step, whatever others have made of it meanwhile.
    void NoteStep(const UndoOperation& edit) {
        edit.AddObjects(touched_);
        if (!UndoManager::IsOperationInProgress()) return done_.push_back(&edit), undone_.clear();
        pressed_ = &edit;
        const bool isUndo = !done_.empty() && done_.back() == &edit;
        auto &from = isUndo ? done_ : undone_, &to = isUndo ? undone_ : done_;
        if (from.empty() || from.back() != &edit) ADD_FAILURE() << "A press has passed over a step to " << edit.ToString();
        else from.pop_back(), to.push_back(&edit);
    }

    static State Look() {
        State state;
        for (const RuntimeEntityBase* entity : SerializationHelper::FindAllEntities()) {
            const auto* const editable = dynamic_cast<const RuntimeEditableEntity*>(entity);
            state[TreeId(ObjectIdentification::GetIdentifier(entity->GetObject()))] = {
                std::string(entity->Name()), entity->GetTransform().LocalPosition(), editable && editable->IsEntityGroup()};
        }
        return state;
    }
    static engine::Bytes LookClosely() { return engine::ToBinary(SavedEntityCollection::CreateDataFromSceneObjects(true)); }

    std::mt19937& random_;
    WorldBuilder builder_;
    engine::Task<> showing_;
    bool isHere_ = false, isEditing_ = false, isReversal_ = false, hasNothingLeft_ = false;
    State known_;  // things as this player has left them, or has last seen them when they deleted them
    std::set<ObjectId> touched_;
    std::set<TreeId> removed_;  // by this player
    std::vector<const UndoOperation*> done_, undone_;
    const UndoOperation* pressed_ = nullptr;  // by the last press
    engine::Subscription noted_ = UndoManager::OnDone.Add([this](const UndoOperation& edit) { NoteStep(edit); });
    engine::Subscription left_ = UndoManager::OnNothingLeft.Add([this] { hasNothingLeft_ = true; });
    engine::Subscription reversed_ = UndoManager::OnUndoOrRedo.Add([this](bool) { isReversal_ = true; });
};

}  // namespace game
