#include "game/framework/assets/assets_api.h"

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/types/type.h"
#include "game/framework/qa/snagwire.h"

using namespace engine;

namespace game {

AssetKey::AssetKey(const AssetReference& reference) {
    if (reference.HasValidKey()) key = *reference.RuntimeKey().As<std::string>();
}

void AssetKey::Describe(Type<AssetKey>& t) {
    t.Name("VYRFramework.AssetKey");
    t.Field("m_key", &AssetKey::key);
}

namespace AssetsAPI {
namespace {

void CheckValid(const AssetKey& key) {
    if (!key.Valid()) throw ArgumentError("Invalid asset key.", "key");
}

// Nothing, where there is no such asset. Other failures are logged.
Object* ResultOf(Operation load) {
    try {
        if (load.Failure()) std::rethrow_exception(load.Failure());
    } catch (const InvalidKey&) {
    } catch (...) {
        Log::Exception(std::current_exception());
    }
    return load.Result();
}
std::shared_ptr<void> Hold(Operation load) {
    return HoldUntil([load] { Addresses::Release(load); });
}

// Templates stay loaded, as others do that are known by their paths: a copy may refer to what came with them.
std::string PathOf(const AssetKey& key) {
    CheckValid(key);
    const List<std::string> paths = Addresses::Locate(key.key);
    return paths.empty() ? "" : paths[0];
}
Object* Copy(Object* original, const TypeRecord& type, const Placing& placing) {
    if (!original) return nullptr;
    if (auto* object = dynamic_cast<SceneObject*>(original)) return &engine::Instantiate(*object, placing);
    return engine::Instantiate(dynamic_cast<Component&>(*original).GetObject(), placing).Get(type);
}

}  // namespace

detail::Loaded detail::Load(const AssetKey& key, const TypeRecord& type) {
    CheckValid(key);
    Operation load = Addresses::Load(key.key, type);
    const auto hold = Hold(load);
    load.WaitNow();
    return {ResultOf(load), hold};
}

Task<detail::Loaded> detail::LoadLater(AssetKey key, const TypeRecord* type) {
    CheckValid(key);
    const Operation load = Addresses::Load(key.key, *type);
    const auto hold = Hold(load);
    try {
        co_await load.Finish();
    } catch (...) {  // ResultOf reports the failure
    }
    co_return Loaded{ResultOf(load), hold};
}

Object* detail::Instantiate(const AssetKey& key, const TypeRecord& type, const Placing& placing) {
    return Copy(Assets::Load(PathOf(key), type), type, placing);
}

Task<Ref<Object>> detail::InstantiateLater(AssetKey key, const TypeRecord* type, Placing placing) {
    const Ref<Object> original = co_await Assets::LoadLater(PathOf(key), *type);
    co_return placing.parent.IsDestroyed() ? nullptr : Copy(original.Get(), *type, placing);
}

Task<> UnloadUnusedAssets() {
    Snagwire::MemoryMark("gc: unload unused assets");
    return Assets::DropUnused();
}

}  // namespace AssetsAPI
}  // namespace game
