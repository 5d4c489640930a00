#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "game/framework/assets/resource_handle.h"

namespace engine {
class SceneObject;
}

namespace game {

// Keeps resources for the object that uses them, and releases them together:
//     flag.SetTexture(owner.Claim(AssetsAPI::LoadAsset<Texture>(key), "flag"));
class ResourceOwner {
public:
    // The owner that belongs to a scene object, and is destroyed with it. Without an object, it returns an owner that keeps
    // nothing.
    static ResourceOwner& FromGameObject(engine::SceneObject*);

    // With a key, the resource replaces what was kept under that key. nullptr: it is a handle of nothing, or the owner has
    // ended.
    template <class T> T* Claim(ResourceHandle<T> handle, std::string_view key = {}) {
        if (ended_) return nullptr;
        Keep(std::move(handle.hold_), key);
        return handle.Resource();
    }
    void Release();
    bool Release(std::string_view key);  // false: it holds nothing under this key
    void End();                          // releases everything. What is claimed later is released immediately

private:
    void Keep(std::shared_ptr<void> hold, std::string_view key);

    std::vector<std::shared_ptr<void>> unnamed_;
    std::map<std::string, std::shared_ptr<void>, std::less<>> named_;
    bool ended_ = false;
};

}  // namespace game
