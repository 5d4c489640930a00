#pragma once

#include "engine/assets/address.h"
#include "engine/core/task.h"
#include "engine/scene/scene_object.h"
#include "game/framework/assets/asset_key.h"
#include "game/framework/assets/resource_handle.h"

// Loads and copies what an AssetKey names. If there is no asset of the wanted type, they give nothing. A key that
// is not valid is an ArgumentError. For a template that must be there use Assets::Instantiate: it says what is missing.
namespace game::AssetsAPI {

namespace detail {
struct Loaded {
    engine::Ref<engine::Object> asset;
    std::shared_ptr<void> hold;
};
Loaded Load(const AssetKey&, const engine::TypeRecord&);
engine::Task<Loaded> LoadLater(AssetKey, const engine::TypeRecord*);
engine::Object* Instantiate(const AssetKey&, const engine::TypeRecord&, const engine::Placing&);
engine::Task<engine::Ref<engine::Object>> InstantiateLater(AssetKey, const engine::TypeRecord*, engine::Placing);
}  // namespace detail

template <class T> ResourceHandle<T> LoadAsset(const AssetKey& key) {
    const detail::Loaded loaded = detail::Load(key, engine::RecordOf<T>());
    return {static_cast<T*>(loaded.asset.Get()), loaded.hold};
}
template <class T> engine::Task<ResourceHandle<T>> LoadAssetAsync(AssetKey key) {
    const detail::Loaded loaded = co_await detail::LoadLater(std::move(key), &engine::RecordOf<T>());
    co_return ResourceHandle<T>(static_cast<T*>(loaded.asset.Get()), loaded.hold);
}

// Copies a template, and gives the copy or that component of it.
//     auto* row = AssetsAPI::Instantiate<LevelRow>(rowTemplate, {.parent = &list});
template <class T = engine::SceneObject> T* Instantiate(const AssetKey& key, const engine::Placing& placing = {}) {
    return static_cast<T*>(detail::Instantiate(key, engine::RecordOf<T>(), placing));
}
template <class T = engine::SceneObject>
engine::Task<engine::Ref<T>> InstantiateAsync(AssetKey key, engine::Placing placing = {}) {
    const auto made = co_await detail::InstantiateLater(std::move(key), &engine::RecordOf<T>(), std::move(placing));
    co_return static_cast<T*>(made.Get());
}

engine::Task<> UnloadUnusedAssets();

}  // namespace game::AssetsAPI
