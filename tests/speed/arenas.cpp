#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/shell/generator.h"
#include "tests/speed/measure.h"

using namespace engine;

namespace game::speed {

// Measures how long arenas take to open. It draws pictures, since most of the time goes into loading meshes and textures.
void Arenas() {
    const Game game(true);
    double took = 0;
    for (const char* arena : {"level_01", "level_02", "level_01"}) {
        const double before = Cpu();
        const Task<Scene> load = Generator::Levels::Create(arena, "GameModeFreestyle");
        while (!load.Done()) Game::Frame();
        Camera& camera = SceneObject::Create("Camera").Add<Camera>();
        camera.SetFar(1500);
        camera.GetTransform().SetPose({0, 30, -60}, Quat::Euler({20, 0, 0}));
        const Task<Image> picture = Graphics::Capture();  // without this, nothing is drawn
        while (!picture.Done()) Game::Frame();
        took = Cpu() - before;
    }
    Say("back to an arena seen before", took, 0.7, "s of CPU");
}

}  // namespace game::speed
