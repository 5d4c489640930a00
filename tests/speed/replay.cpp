#include "engine/physics/physics.h"
#include "game/replay/playback/replay_player.h"
#include "game/replay/recorder/replay_recorder.h"
#include "tests/speed/field.h"
#include "tests/speed/measure.h"

using namespace engine;

namespace game::speed {

void Replay() {
    const Game game(false);
    const Field field("level_01", 8);
    const RootSet roots = LoadedRootSet();
    ReplayRecorder recorder(std::span(field.trucks), field.trucks[0], ReplayMeta{}, false);
    Subscription sampling = Loop::Add(Stage::Physics, 1000, [&] { recorder.Sample(); });
    field.Race(600);
    sampling = {};
    const auto recording = recorder.Finish();
    Say("replay of ten minutes, 8 trucks that crash", double(recording->ToBytes().size()) / 1e6, 10, "MB");

    ReplayPlayer& player = ReplayPlayer::Begin(recording, roots);
    player.playing = false;
    Game::Frame();
    int number = 0;
    const double seek = Median(40, [&] {
        const double before = Cpu();
        player.SetTime(player.EndTime() * float(number++ * 37 % 100) / 100);
        Game::Frame();
        return Cpu() - before;
    });
    Say("going to another place in it", 1e3 * seek, 10, "ms");
}

}  // namespace game::speed
