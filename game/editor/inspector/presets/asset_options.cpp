#include "game/editor/inspector/presets/asset_options.h"

#include "engine/render/texture.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game {

Texture* TexturePropertyOption::LoadTextureOption(ResourceOwner& owner, std::string_view handleKey) const {
    return LoadOptionAsset<Texture>(TextureRuntimeKey(), owner, handleKey);
}

SceneObject* GameObjectPropertyOption::LoadPrefab(ResourceOwner& owner, std::string_view handleKey) const {
    return LoadOptionAsset<SceneObject>(GameObjectRuntimeKey(), owner, handleKey);
}

SceneObject* GameObjectPropertyOption::InstantiatePrefab(const Placing& placing) const {
    const AssetKey key = GameObjectRuntimeKey();
    return key.Valid() ? AssetsAPI::Instantiate(key, placing) : nullptr;
}

SceneObject* GameObjectPropertyOption::InstantiatePrefab(Vec3 position, Quat rotation, Transform* parent) const {
    return InstantiatePrefab({.position = position, .rotation = rotation, .parent = parent, .world = true, .place = true});
}

void TexturePropertyOption::Describe(Type<TexturePropertyOption>& t) {
    t.Name("TexturePropertyOption");
    t.Field("m_textureReference", &TexturePropertyOption::textureReference);
    t.Field("m_surface", &TexturePropertyOption::surface);
}

void AssetPropertyOption::Describe(Type<AssetPropertyOption>& t) {
    t.Name("AssetPropertyOption");
    t.Field("m_reference", &AssetPropertyOption::reference);
}

void GameObjectPropertyOption::Describe(Type<GameObjectPropertyOption>& t) {
    t.Name("GameObjectPropertyOption");
    t.Field("m_gameObjectReference", &GameObjectPropertyOption::gameObjectReference);
}

void ObjectPropertyOption::Describe(Type<ObjectPropertyOption>& t) {
    t.Name("ObjectPropertyOption");
    t.Field("baseComponent", &ObjectPropertyOption::baseComponent);
    t.Field("Children", &ObjectPropertyOption::children);
}

void TexturePropertyOptions::Describe(Type<TexturePropertyOptions>& t) { DescribeOptions(t.Name("TexturePropertyOptions")); }
void ObjectPropertyOptions::Describe(Type<ObjectPropertyOptions>& t) { DescribeOptions(t.Name("ObjectPropertyOptions")); }

void AssetReferencePropertyOptions::Describe(Type<AssetReferencePropertyOptions>& t) {
    DescribeOptions(t.Name("AssetReferencePropertyOptions"));
}

void GameObjectPropertyOptions::Describe(Type<GameObjectPropertyOptions>& t) {
    DescribeOptions(t.Name("GameObjectPropertyOptions"));
}

}  // namespace game
