#include "engine/assets/assets.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "game/editor/entity_data/material_cache.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class MaterialCacheTest : public EngineTest {
protected:
    MaterialCacheTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    static Renderer& Showing(const Texture& texture) {
        auto& renderer = SceneObject::Create("Prop").Add<MeshRenderer>();
        renderer.SetSharedMaterial(Assets::Load<Material>("Primitives/plain"));
        MaterialCache::Assign(&renderer, Property("_MainTex"), &texture);
        return renderer;
    }
};

TEST_F(MaterialCacheTest, EqualWishesShareAMaterialWhichLastsWhileItIsShown) {
    const Texture &dirt = Texture::Create("dirt", 2, 2), &sand = Texture::Create("sand", 2, 2);
    Renderer &first = Showing(dirt), &second = Showing(dirt), &third = Showing(sand);
    EXPECT_EQ(first.SharedMaterial(), second.SharedMaterial());
    const Ref<Material> sandy = third.SharedMaterial();
    EXPECT_TRUE(sandy->Name().ends_with("plain | sand"));

    MaterialCache::Assign(&third, Property("_MainTex"), &dirt);
    EXPECT_EQ(third.SharedMaterial(), first.SharedMaterial());
    MaterialCache::Clear();
    Frame();
    EXPECT_FALSE(sandy);
    EXPECT_TRUE(first.SharedMaterial());
}

}  // namespace game
