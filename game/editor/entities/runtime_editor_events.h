#pragma once

#include <span>

#include "engine/core/event.h"
#include "game/editor/entities/entity_poses.h"
#include "game/editor/entities/runtime_entity.h"

namespace game {

using EntityRef = engine::Ref<RuntimeEntityBase>;

struct EntityTransformChangedEventArgs {
    TransformSnapshot previous, current;

    const engine::Bounds& PreviousBounds() const { return previous.bounds; }
    const engine::Bounds& CurrentBounds() const { return current.bounds; }
};

struct EntityTransformChangeData {
    EntityRef entity;
    TransformSnapshot previous, current;
};

// All that happens to entities is told here, so that trees and inspectors need not listen to each of them. What was held
// back may arrive after its entity is destroyed: test the reference.
namespace RuntimeEditorEvents {

enum class EventType {
    Constructor,
    Created,
    FirstFrame,
    Enabled,
    Disabled,
    Reparent,
    Rename,
    Destroyed,
    Transforming,
    Transformed
};

// While notifications are held back, these three only reach OnEntityEvent. During its constructor, an entity has no object
// yet, and may belong to a template.
inline constinit engine::Event<EntityRef> OnEntityConstructor, OnEntityEnabled, OnEntityDisabled;
inline constinit engine::Event<EntityRef> OnEntityAwoken, OnEntityStarted, OnEntityReparented, OnEntityRenamed,
    OnEntityDestroyed;
inline constinit engine::Event<EntityRef> OnEntityDuplicated;  // raised with the copy, before all other events about it
inline constinit engine::Event<EntityRef, const EntityTransformChangedEventArgs&>
    OnEntityTransformChanging;  // during a drag
inline constinit engine::Event<EntityRef, const EntityTransformChangedEventArgs&> OnEntityTransformChanged;
inline constinit engine::Event<> OnAnyEntityTransformChanged;        // raised once after several entities have changed
inline constinit engine::Event<EntityRef, EventType> OnEntityEvent;  // raised after each event of an entity

void NotifyEntityConstructor(EntityRef);
void NotifyEntityAwoken(EntityRef);
void NotifyEntityStarted(EntityRef);
void NotifyEntityEnabled(EntityRef);
void NotifyEntityDisabled(EntityRef);
void NotifyEntityReparented(EntityRef);
void NotifyEntityRenamed(EntityRef);
void NotifyEntityDestroyed(EntityRef);
void NotifyEntityTransformChanging(EntityRef, const EntityTransformChangedEventArgs&);  // never held back
void NotifyEntityTransformChanged(const EntityTransformChangeData&);
void NotifyEntityTransformChanged(std::span<const EntityTransformChangeData>);

// While any lives, notifications are held back, and the moves of one entity become one. The last to go delivers them.
class [[nodiscard]] DeferToken {
public:
    DeferToken();
    DeferToken(const DeferToken&) = delete;
    ~DeferToken() noexcept(false);

    void Dispose();
    static int Count();

private:
    bool disposed_ = false;
};
inline DeferToken DeferCallbacks() { return {}; }

}  // namespace RuntimeEditorEvents
}  // namespace game
