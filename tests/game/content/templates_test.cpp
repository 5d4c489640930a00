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

// Also finds every name in a file that means nothing.
TEST_F(TemplatesTest, CopyRunAndGoWithoutAWarning) {
    Logged logged(false);
    const List<SceneObject*> templates = Assets::LoadAll<SceneObject>("");
    EXPECT_FALSE(templates.empty());
    EXPECT_EQ(std::exchange(logged.messages, ""), "");
    for (const SceneObject* original : templates) {
        const std::string_view path = Assets::PathOf(*original);
        if (path.ends_with("/skeleton") || path.ends_with("/Props/car")) continue;  // nothing before a recipe has filled it
        const Ref<SceneObject> copy(&Instantiate(*original));                       // some end by themselves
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
        if (name.ends_with("Scenes/Start.scene") || name.ends_with("Scenes/Game.scene")) continue;  // they start the game
        if (name.ends_with("scenes/editor.scene")) continue;  // opens a level by itself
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
