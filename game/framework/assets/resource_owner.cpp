#include "game/framework/assets/resource_owner.h"

#include "engine/core/log.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/framework/scene/system_component.h"

using namespace engine;

namespace game {
namespace {

class GameObjectResourceOwner final : public Behaviour, public ISystemComponent {
public:
    ResourceOwner owner;

    void OnDestroy() override { owner.End(); }

    static void Describe(Type<GameObjectResourceOwner>& t) {
        t.Name("VYRFramework.GameObjectResourceOwner").Base<Behaviour>();
    }
};

}  // namespace

std::shared_ptr<void> HoldUntil(std::function<void()> released) {
    return {nullptr, [released = std::move(released)](void*) {
                try {
                    released();
                } catch (...) {
                    Log::Exception(std::current_exception());
                }
            }};
}

ResourceOwner& ResourceOwner::FromGameObject(SceneObject* object) {
    static ResourceOwner& nobody = *new ResourceOwner;
    nobody.ended_ = true;
    return object && !object->IsDestroyed() ? object->GetOrAdd<GameObjectResourceOwner>().owner : nobody;
}

void ResourceOwner::Keep(std::shared_ptr<void> hold, std::string_view key) {
    if (key.empty()) unnamed_.push_back(std::move(hold));
    else named_[std::string(key)].swap(hold);  // the former resource is released last
}

void ResourceOwner::Release() {
    // Emptied first, since releasing a resource may claim another.
    const auto named = std::exchange(named_, {});
    const auto unnamed = std::exchange(unnamed_, {});
}

bool ResourceOwner::Release(std::string_view key) {
    const auto found = named_.find(key);
    if (found == named_.end()) return false;
    const auto released = named_.extract(found);
    return true;
}

void ResourceOwner::End() {
    ended_ = true;
    Release();
}

}  // namespace game
