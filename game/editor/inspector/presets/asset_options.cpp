#include "game/editor/inspector/presets/asset_options.h"

#include "engine/render/texture.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {

Texture* TexturePropertyOption::LoadTextureOption(ResourceOwner& owner, std::string_view handleKey) const {
    return LoadOptionAsset<Texture>(TextureReference, owner, handleKey);
}

SceneObject* GameObjectPropertyOption::LoadPrefab(ResourceOwner& owner, std::string_view handleKey) const {
    return LoadOptionAsset<SceneObject>(GameObjectReference, owner, handleKey);
}

SceneObject* GameObjectPropertyOption::InstantiatePrefab(const Placing& placing) const {
    return GameObjectReference.empty() ? nullptr : AssetsAPI::Instantiate(GameObjectReference, placing);
}

SceneObject* GameObjectPropertyOption::InstantiatePrefab(Vec3 position, Quat rotation, Transform* parent) const {
    return InstantiatePrefab({.position = position, .rotation = rotation, .parent = parent, .world = true, .place = true});
}

void TexturePropertyOption::Describe(Type<TexturePropertyOption>& t) {
    t.Name("TexturePropertyOption");
    t.Field("m_textureReference", &TexturePropertyOption::TextureReference);
    t.Field("m_surface", &TexturePropertyOption::Surface);
}

void AssetPropertyOption::Describe(Type<AssetPropertyOption>& t) {
    t.Name("AssetPropertyOption");
    t.Field("m_reference", &AssetPropertyOption::Reference);
}

void GameObjectPropertyOption::Describe(Type<GameObjectPropertyOption>& t) {
    t.Name("GameObjectPropertyOption");
    t.Field("m_gameObjectReference", &GameObjectPropertyOption::GameObjectReference);
}

void ObjectPropertyOption::Describe(Type<ObjectPropertyOption>& t) {
    t.Name("ObjectPropertyOption");
    t.Field("baseComponent", &ObjectPropertyOption::baseComponent);
    t.Field("Children", &ObjectPropertyOption::Children);
}

void TexturePropertyOptions::Describe(Type<TexturePropertyOptions>& t) { DescribeOptions(t.Name("TexturePropertyOptions")); }
void ObjectPropertyOptions::Describe(Type<ObjectPropertyOptions>& t) { DescribeOptions(t.Name("ObjectPropertyOptions")); }

void AssetReferencePropertyOptions::Describe(Type<AssetReferencePropertyOptions>& t) {
    DescribeOptions(t.Name("AssetReferencePropertyOptions"));
}

void GameObjectPropertyOptions::Describe(Type<GameObjectPropertyOptions>& t) {
    DescribeOptions(t.Name("GameObjectPropertyOptions"));
}

}  // namespace VYRGames::RuntimeEditor::Inspector
