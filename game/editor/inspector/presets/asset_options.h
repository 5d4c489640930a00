#pragma once

#include <optional>

#include "game/driving/surfaces/surface.h"
#include "game/editor/inspector/presets/preset_options.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/assets/resource_owner.h"

// Lists of options that stand for assets. These are named by their paths, and loaded when they are chosen: the owner keeps
// one for each handle key. An option that names none gives nullptr, and leaves what the owner has.
namespace game {

template <class T> T* LoadOptionAsset(const AssetKey& key, ResourceOwner& owner, std::string_view handleKey) {
    return key.Valid() ? owner.Claim(AssetsAPI::LoadAsset<T>(key), handleKey) : nullptr;
}

struct TexturePropertyOption {
    std::string textureReference;
    SurfaceType surface = SurfaceType::Dirt;

    AssetKey TextureRuntimeKey() const { return textureReference; }
    const game::SurfaceData& SurfaceData() const { return SurfaceLibrary::Get(surface); }
    engine::Texture* LoadTextureOption(ResourceOwner&, std::string_view handleKey) const;

    bool operator==(const TexturePropertyOption&) const = default;
    static constexpr const char* kEntryName = "TexturePropertyOption+Entry";
    static void Describe(engine::Type<TexturePropertyOption>&);
};

struct AssetPropertyOption {
    std::string reference;

    AssetKey RuntimeKey() const { return reference; }
    template <class T> T* Load(ResourceOwner& owner, std::string_view handleKey) const {
        return LoadOptionAsset<T>(reference, owner, handleKey);
    }

    bool operator==(const AssetPropertyOption&) const = default;
    static constexpr const char* kEntryName = "AssetPropertyOption+Entry";
    static void Describe(engine::Type<AssetPropertyOption>&);
};

struct GameObjectPropertyOption {
    std::string gameObjectReference;  // the path of a template

    AssetKey GameObjectRuntimeKey() const { return gameObjectReference; }
    engine::SceneObject* LoadPrefab(ResourceOwner&, std::string_view handleKey) const;
    engine::SceneObject* InstantiatePrefab(const engine::Placing&) const;
    engine::SceneObject* InstantiatePrefab(engine::Vec3 position, engine::Quat rotation, engine::Transform* parent) const;

    bool operator==(const GameObjectPropertyOption&) const = default;
    static constexpr const char* kEntryName = "GameObjectPropertyOption+Entry";
    static void Describe(engine::Type<GameObjectPropertyOption>&);
};

// Options whose templates are loaded together with the list.
struct ObjectPropertyOption {
    engine::Ref<engine::SceneObject> baseComponent;
    std::vector<engine::Ref<engine::SceneObject>> children;

    bool operator==(const ObjectPropertyOption&) const = default;
    static constexpr const char* kEntryName = "ObjectPropertyOption+Entry";
    static void Describe(engine::Type<ObjectPropertyOption>&);
};

class TexturePropertyOptions final : public PresetPropertyOptionsOf<TexturePropertyOption> {
public:
    static void Describe(engine::Type<TexturePropertyOptions>&);
};
class AssetReferencePropertyOptions final : public PresetPropertyOptionsOf<AssetPropertyOption> {
public:
    static void Describe(engine::Type<AssetReferencePropertyOptions>&);
};
class GameObjectPropertyOptions final : public PresetPropertyOptionsOf<GameObjectPropertyOption> {
public:
    static void Describe(engine::Type<GameObjectPropertyOptions>&);
};
class ObjectPropertyOptions final : public PresetPropertyOptionsOf<ObjectPropertyOption> {
public:
    static void Describe(engine::Type<ObjectPropertyOptions>&);
};

}  // namespace game
