#pragma once

#include <functional>

#include "engine/assets/assets.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/replay/recording/replay_recording.h"

// Creates recordings of trucks that follow a formula, and a level of boxes for them.
namespace game::made_up {

using engine::Quat;
using engine::Vec3;

inline constexpr float kRideHeight = 0.95f, kTick = 0.04f;

struct Jump {
    float at, seconds;
    float pitch = 0;  // the rotation during the whole flight, in degrees
};

inline ReplayRecording::Shared Recording(float seconds, std::string mode = "Freestyle", std::string id = "made-up") {
    const auto recording = std::make_shared<ReplayRecording>();
    for (int tick = 0; tick * kTick <= seconds; tick++) recording->tickTimes.push_back(tick * kTick);
    recording->meta.id = recording->meta.levelKey = id, recording->meta.gameMode = std::move(mode);
    recording->meta.duration = recording->Duration();
    return recording;
}

// Adds a truck. The first one is the player's. Trucks face in the direction of their movement.
inline ReplayTruck& AddTruck(ReplayRecording& recording, std::string name, std::function<Vec3(float)> way,
                             std::vector<Jump> jumps = {}) {
    ReplayTruck& truck = recording.trucks.emplace_back();
    truck.name = std::move(name), truck.isPlayer = recording.trucks.size() == 1,
    truck.rootTrack = int(recording.tracks.size());
    ReplayTrack& track = recording.tracks.emplace_back();
    track.truck = int(recording.trucks.size()) - 1;
    for (int tick = 0; const float t : recording.tickTimes) {
        const Vec3 step = way(t + kTick) - way(t);
        float height = 0, pitch = 0;
        for (const Jump& jump : jumps)
            if (const float in = t - jump.at; in > 0 && in < jump.seconds)
                height = 4.9f * in * (jump.seconds - in), pitch = jump.pitch * in / jump.seconds;
        const Quat heading = Length(step) > 1e-4f ? Quat::Look(step) : Quat{};
        track.Record(tick++, way(t) + Vec3{0, kRideHeight + height, 0}, heading * Quat::Euler({pitch, 0, 0}));
        ReplayTruck::ForEachList([](auto& list) { list.emplace_back(); }, truck);
        truck.grounded.back() = height > 0 ? 0 : 0xF, truck.speed.back() = Length(step) / kTick;
        truck.rpm.back() = uint16_t(1000 + 300 * truck.speed.back()), truck.throttle.back() = 200;
    }
    return truck;
}

// The way round an oval of 70 by 44 m, which starts after `wait` seconds.
inline auto Laps(float wait) {
    return [wait](float t) {
        const float angle = std::max(t - wait, 0.f) * 0.4f;
        return Vec3{35 * std::cos(angle), 0, 22 * std::sin(angle)};
    };
}

inline auto Lane(float x, float wait, float acceleration) {
    return [=](float t) {
        const float driving = std::max(t - wait, 0.f);
        return Vec3{x, 0, acceleration * driving * driving / 2};
    };
}

inline ReplayRecording::Shared Freestyle(std::string id = "made-up") {
    const auto run = Recording(50, "Freestyle", std::move(id));
    ReplayTruck& truck = AddTruck(*run, "Gravelmaw", Laps(3), {{12, 1.2f}, {24, 2.2f, -360}, {38, 1.7f}, {46, 1}});
    for (int tick = 0; tick < truck.SampleCount(); tick += 100) truck.score.Record(tick, tick * 10);
    run->AddClockKey(0, 45, 0, true), run->AddClockKey(75, 45, -1, true);
    run->meta.score = 12500, run->meta.highestJump = 5.9f, run->meta.playerName = "Sam Lee Jones";
    return run;
}

// A race in which the rival starts faster, and is overtaken after 6 s. The clock starts at 2 s.
inline ReplayRecording::Shared DragRace(std::string id = "race") {
    const auto race = Recording(14, "DragRace", std::move(id));
    AddTruck(*race, "Gravelmaw", Lane(-3.5f, 2.4f, 2.4f)), AddTruck(*race, "Digger", Lane(3.5f, 2, 2));
    for (int truck = 0; truck < 2; truck++) {
        race->trucks[truck].position.Record(0, 2 - truck), race->trucks[truck].position.Record(165, 1 + truck);
        race->trucks[truck].finishTime = 9.5f + 0.5f * truck;
    }
    race->AddClockKey(0, 0, 0, false), race->AddClockKey(50, 0, 1, false);
    race->meta.placement = 1, race->meta.racers = 2, race->meta.finishTime = 9.5f;
    return race;
}

inline void AddBox(Vec3 centre, Vec3 size, std::string_view layer = "Wall") {
    engine::SceneObject& box = engine::Assets::Instantiate("Primitives/Cube");
    box.SetLayer(engine::Layers::Index(layer));
    box.GetTransform().SetPosition(centre), box.GetTransform().SetLocalScale(size);
}

inline void AddGround() { AddBox({0, -1, 0}, {600, 2, 600}, "Ground"); }

}  // namespace game::made_up
