#include "engine/assets/assets.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

namespace engine {
namespace {

class TemplatesTest : public EngineTest {
protected:
    TemplatesTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
};

// Copies each template, runs it for a moment and destroys it. This also finds names in its file that don't exist.
TEST_F(TemplatesTest, CopyRunAndGoWithoutAWarning) {
    Logged logged(false);
    const List<SceneObject*> templates = Assets::LoadAll<SceneObject>("");
    EXPECT_FALSE(templates.empty());
    EXPECT_EQ(std::exchange(logged.messages, ""), "");
    for (const SceneObject* original : templates) {
        const std::string_view path = Assets::PathOf(*original);
        if (path.ends_with("/skeleton") || path.ends_with("/Props/car")) continue;  // without a recipe, these are empty
        const Ref<SceneObject> copy(&Instantiate(*original));                       // some objects destroy themselves
        for (int frame = 0; frame < 10; frame++) Frame();
        Destroy(copy.Get());
        Frame();
        EXPECT_EQ(std::exchange(logged.messages, ""), "") << Assets::PathOf(*original);
    }
}

TEST_F(TemplatesTest, ScenesLoadWithoutAWarning) {
    Logged logged(false);
    int scenes = 0;
    for (const std::string& name : Assets::Names("")) {
        if (!name.ends_with(".scene") && !name.ends_with(".level")) continue;
        // These scenes start the whole game.
        if (name.ends_with("Scenes/Start.scene") || name.ends_with("Scenes/Game.scene")) continue;
        if (name.ends_with("scenes/editor.scene")) continue;  // this scene opens a level
        Task<Scene> load = Scenes::Load(name.substr(0, name.rfind('.')), LoadMode::Replace);
        for (int frame = 0; frame < 100 && !load.Done(); frame++) Frame();
        Run(0.2);
        EXPECT_EQ(std::exchange(logged.messages, ""), "") << name;
        EXPECT_TRUE(Scenes::Active().IsLoaded() && name.contains(Scenes::Active().Path())) << name;
        scenes++;
    }
    EXPECT_GT(scenes, 0);
}

}  // namespace
}  // namespace engine
