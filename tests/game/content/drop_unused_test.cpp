#include "engine/assets/assets.h"
#include "engine/assets/file_kind.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/render/light.h"
#include "engine/scene/find.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "tests/engine_test.h"

namespace engine {
namespace {

class DropUnusedTest : public EngineTest {
protected:
    DropUnusedTest() : EngineTest({.content = {"content"}, .firstScene = false, .size = {320, 180}}) {}

    static Task<> Take(Image* into) { *into = co_await Graphics::Capture(); }
    static Image Picture() {
        Image picture;
        const Task<> taking = Take(&picture);
        for (int frame = 0; frame < 10 && !taking.Done(); frame++) Frame();
        return picture;
    }
};

// Meshes and textures that weren't visible for a while free their memory. This must not change any picture.
TEST_F(DropUnusedTest, ChangesNoPicture) {
    const Task<Scene> load = Scenes::Load("scenes/yard", LoadMode::Replace);
    for (int frame = 0; frame < 100 && !load.Done(); frame++) Frame();
    Lighting::SetSkyMaterial(nullptr);  // without the sky, since its clouds move
    const Image before = Picture();

    SceneObject &left = *Find::ByName("/Left"), &right = *Find::ByName("/Right");
    left.SetActive(false);
    right.SetActive(false);
    for (int second = 0; second < 40; second++) {
        Loop::Step(1);
        Assets::DropUnused().Forget();
    }
    EXPECT_FALSE(Picture().bytes == before.bytes);

    static int refilled;
    refilled = 0;
    needContent = [](Object& emptied) {
        refilled++;
        Assets::Need(emptied);
    };
    left.SetActive(true);
    right.SetActive(true);
    Assets::DropUnused().Forget();
    Picture();
    Loop::Step(1);  // a mesh that has changed is drawn without simplification for a moment
    EXPECT_TRUE(Picture().bytes == before.bytes);
    EXPECT_GT(refilled, 3) << "meshes and textures of the trucks";
    needContent = &Assets::Need;
}

}  // namespace
}  // namespace engine
