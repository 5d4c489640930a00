#include <fmt/format.h>

#include <bit>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/records/database_assets.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/levels/objects/level.h"
#include "game/shell/generator.h"
#include "tests/speed/field.h"
#include "tests/speed/measure.h"

using namespace engine;

namespace game::speed {

Field::Field(const char* arena, int count) {
    const Task<Scene> load = Generator::Levels::Create(arena, "GameModeDrag");
    while (!load.Done()) Game::Frame();
    Level& level = *Level::In(Scenes::Find(arena));
    level.Initialise(EventInfoType::Drag, false, true);
    Game::Frame();

    std::vector<Vec3> points;
    for (const auto& place : level.spawnPoints) points.push_back(place->Position() + Vec3::Up());
    for (int i = 0; i < count; i++) Add(std::size_t(i), points, level.powerMultiplier);
    Game::Run(1, kStep);
    for (std::size_t i = 0; i < trucks.size(); i++) {
        drivers_[i]->isInit = true;
        new CheckpointSetup(*lines_[i], *trucks[i], [](int) {}, float(Time::Now()));
    }
    Game::Run(2, kStep);
}

// Adds a truck that drives from one starting place of the arena to the next, for ten minutes.
void Field::Add(std::size_t number, const std::vector<Vec3>& points, float power) {
    constexpr std::size_t kLaps = 20;
    RacingLine& line = *lines_.emplace_back(&SceneObject::Create("Line").Add<RacingLine>());
    for (std::size_t i = 0; i < points.size() * kLaps; i++) line.nodes.push_back({{points[(number + i) % points.size()]}});
    line.nodes.back().isFinishLine = true;
    line.nodes.back().checkpointWidth = 9;
    line.nodes.back().leftDist = line.nodes.back().rightDist = 5;
    line.RegenerateTrack(), line.RegenerateTrack();

    const Vec3 at = points[number % points.size()];
    Vec3 way = points[(number + 1) % points.size()] - at;
    way.y = 0;
    const auto& models = DatabaseAssets::AllTrucks;
    TruckRoot& truck = Generator::Trucks::Create("racer", *models[number * 3 % models.size()], at, Quat::Look(way));
    truck.Initialise(false, &DatabaseAssets::AllLevels[0], power);
    truck.MoveToGround(at, Quat::Look(way));
    truck.SettleOnSprings();
    trucks.push_back(&truck);
    drivers_.push_back(std::make_shared<InputAIStateMachine>());
    truck.AddController(drivers_.back());
    drivers_.back()->Initialise(truck, line, line, line.Path().Length());
}

double Field::Race(double seconds) {
    const double before = Cpu();
    Game::Run(seconds, kStep);
    return Cpu() - before;
}

// Prints a hash of all bodies' positions and speeds, and of each dent. It stays the same if a change doesn't affect how the
// game drives.
static void SayFingerprint() {
    uint64_t sum = 0xcbf29ce484222325;  // the start value of the hash FNV-1a
    const auto add = [&](Vec3 v) {
        for (const float part : {v.x, v.y, v.z}) sum = (sum ^ std::bit_cast<uint32_t>(part)) * 0x100000001b3;
    };
    for (const Body* body : LoadedObjects<Body>())
        add(body->GetTransform().Position()), add(body->Velocity()), add(body->Spin());
    for (const Mesh* mesh : LoadedObjects<Mesh>())
        for (const Vec3& point : mesh->Data().points) add(point);
    fmt::print(stderr, "fingerprint of the drive: {:016x}\n", sum);
}

void Race() { Drive(0); }

void Drive(int number) {
    const Game game(false);
    const Field field("level_01", 8);
    if (number)
        for (const TruckRoot* truck : field.trucks)
            truck->chassis->SetVelocity(truck->chassis->Velocity() + Vec3::Right() * (0.001f * float(number)));
    constexpr double kMeasured = 40;
    Say("8 trucks race, no picture: simulated seconds a second", kMeasured / field.Race(kMeasured), 100, "s");
    field.Race(600 - 2 * kMeasured);
    Say("the same after ten minutes", kMeasured / field.Race(kMeasured), 80, "s");
    SayFingerprint();
}

}  // namespace game::speed
