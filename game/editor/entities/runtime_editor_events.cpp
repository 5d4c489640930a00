#include "game/editor/entities/runtime_editor_events.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "game/editor/closing_scope.h"

using namespace engine;

namespace game::RuntimeEditorEvents {
namespace {

struct DeferredEvent {
    EntityRef entity;
    EventType type;
    std::optional<EntityTransformChangedEventArgs> transformData = {};
};

std::vector<DeferredEvent> s_deferredEvents;
int s_count = 0;

const Event<EntityRef>* OwnEventOf(EventType type, bool heldBack) {
    switch (type) {
        case EventType::Constructor: return heldBack ? nullptr : &OnEntityConstructor;
        case EventType::Enabled: return heldBack ? nullptr : &OnEntityEnabled;
        case EventType::Disabled: return heldBack ? nullptr : &OnEntityDisabled;
        case EventType::Created: return &OnEntityAwoken;
        case EventType::FirstFrame: return &OnEntityStarted;
        case EventType::Reparent: return &OnEntityReparented;
        case EventType::Rename: return &OnEntityRenamed;
        case EventType::Destroyed: return &OnEntityDestroyed;
        default: return nullptr;
    }
}

void Deliver(const DeferredEvent& event, bool heldBack) {
    if (event.transformData) OnEntityTransformChanged.Raise(event.entity, *event.transformData);
    else if (const auto* own = OwnEventOf(event.type, heldBack)) own->Raise(event.entity);
    OnEntityEvent.Raise(event.entity, event.type);
}

void HoldBack(DeferredEvent event) {
    if (event.transformData) {
        const auto earlier = std::ranges::find_if(
            s_deferredEvents, [&](const DeferredEvent& held) { return held.transformData && held.entity == event.entity; });
        if (earlier != s_deferredEvents.end()) {
            event.transformData->previous = earlier->transformData->previous;
            s_deferredEvents.erase(earlier);
        }
    }
    s_deferredEvents.push_back(std::move(event));
}

// Delivers an event if nothing holds it back. Returns whether it did.
bool Dispatch(const DeferredEvent& event) {
    if (!event.entity) return false;
    if (s_count > 0) return HoldBack(event), false;
    return Deliver(event, false), true;
}

void Flush() {
    // moved out first, since handlers may defer new events
    const std::vector<DeferredEvent> held = std::exchange(s_deferredEvents, {});
    for (const DeferredEvent& event : held) Deliver(event, true);
    if (std::ranges::count(held, EventType::Transformed, &DeferredEvent::type)) OnAnyEntityTransformChanged.Raise();
}

}  // namespace

void NotifyEntityConstructor(EntityRef entity) { Dispatch({entity, EventType::Constructor}); }
void NotifyEntityAwoken(EntityRef entity) { Dispatch({entity, EventType::Created}); }
void NotifyEntityStarted(EntityRef entity) { Dispatch({entity, EventType::FirstFrame}); }
void NotifyEntityEnabled(EntityRef entity) { Dispatch({entity, EventType::Enabled}); }
void NotifyEntityDisabled(EntityRef entity) { Dispatch({entity, EventType::Disabled}); }
void NotifyEntityReparented(EntityRef entity) { Dispatch({entity, EventType::Reparent}); }
void NotifyEntityRenamed(EntityRef entity) { Dispatch({entity, EventType::Rename}); }
void NotifyEntityDestroyed(EntityRef entity) { Dispatch({entity, EventType::Destroyed}); }

void NotifyEntityTransformChanging(EntityRef entity, const EntityTransformChangedEventArgs& args) {
    if (!entity) return;
    OnEntityTransformChanging.Raise(entity, args);
    OnEntityEvent.Raise(entity, EventType::Transforming);
}

void NotifyEntityTransformChanged(const EntityTransformChangeData& change) { NotifyEntityTransformChanged({&change, 1}); }

void NotifyEntityTransformChanged(std::span<const EntityTransformChangeData> changes) {
    bool delivered = false;
    for (const auto& change : changes)
        delivered |= Dispatch({change.entity, EventType::Transformed, {{change.previous, change.current}}});
    if (delivered) OnAnyEntityTransformChanged.Raise();
}

DeferToken::DeferToken() { s_count++; }

DeferToken::~DeferToken() noexcept(false) {
    CloseScope([this] { Dispose(); });
}

void DeferToken::Dispose() {
    if (!std::exchange(disposed_, true) && --s_count == 0) Flush();
}

int DeferToken::Count() { return s_count; }

}  // namespace game::RuntimeEditorEvents
