#include "game/shell/generator.h"
#include "tests/speed/measure.h"

using namespace engine;

namespace game::speed {

// With pictures: most of it is bringing meshes and textures back.
void Arenas() {
    const Game game(true);
    double took = 0;
    for (const char* arena : {"level_01", "level_02", "level_01"}) {
        const double before = Cpu();
        const Task<Scene> load = Generator::Levels::Create(arena, "GameModeFreestyle");
        while (!load.Done()) Game::Frame();
        Game::Frame();
        took = Cpu() - before;
    }
    Say("back to an arena seen before", took, 0.7, "s of CPU");
}

}  // namespace game::speed
