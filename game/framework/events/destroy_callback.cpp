#include "game/framework/events/destroy_callback.h"

#include <utility>
#include <vector>

#include "engine/core/error.h"
#include "engine/scene/behaviour.h"
#include "engine/types/type.h"
#include "game/framework/scene/system_component.h"

using namespace engine;

namespace game {
namespace {

// There is one of these on each object that somebody watches.
class ObjectDestroyCallback final : public Behaviour, public ISystemComponent {
public:
    void Add(DestroyCallback callback) {
        if (destroying_) callback(&GetObject());
        else callbacks_.push_back(std::move(callback));
    }
    void OnDestroy() override {
        destroying_ = true;
        for (const DestroyCallback& callback : std::exchange(callbacks_, {})) callback(&GetObject());
    }

    static void Describe(Type<ObjectDestroyCallback>& t) { t.Name("VYRFramework.ObjectDestroyCallback").Base<Behaviour>(); }

private:
    std::vector<DestroyCallback> callbacks_;
    bool destroying_ = false;
};

}  // namespace

void AddDestroyCallback(const Ref<SceneObject>& object, DestroyCallback callback) {
    if (object.IsNull()) throw NullArgument("gameObject");
    if (object.IsDestroyed()) return callback(object);
    auto* watcher = object->Get<ObjectDestroyCallback>();
    (watcher ? *watcher : object->Add<ObjectDestroyCallback>()).Add(std::move(callback));
}

}  // namespace game
