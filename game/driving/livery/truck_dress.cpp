#include "game/driving/livery/truck_dress.h"

#include "engine/scene/component.h"
#include "engine/scene/scene_object.h"

using namespace engine;

namespace game {

Task<bool> IsDressed(Ref<SceneObject> truck, Cancel cancel) {
    const List<ITruckDress*> parts =
        truck ? truck->GetAll<ITruckDress>(Where::Below, Inactive::Include) : List<ITruckDress*>();
    std::vector<Ref<Component>> alive;
    for (ITruckDress* part : parts) alive.push_back(dynamic_cast<Component*>(part));
    bool isDressed = bool(truck);
    for (std::size_t i = 0; i < alive.size(); i++) {
        co_await Until([&] { return !alive[i] || !parts[i]->IsLoading(); }, cancel);
        isDressed = isDressed && alive[i] && parts[i]->IsApplied();
    }
    co_return isDressed;
}

}  // namespace game
