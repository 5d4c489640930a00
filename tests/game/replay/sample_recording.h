#pragma once

#include "game/replay/recording/replay_recording.h"

namespace game {

// An invented run that contains something of each kind: the player's truck, which rolls over, a wheel, and a car that is
// crushed.
inline ReplayRecording::Shared SampleRecording(int ticks, std::string id = "run") {
    using namespace engine;
    using What = ReplayEventType;
    const auto recording = std::make_shared<ReplayRecording>();
    ReplayRecording& r = *recording;
    r.meta.id = std::move(id), r.meta.levelName = "Quarry", r.meta.score = 1200;
    r.meta.highlights = {{"air", 0.2f, 1, 16, 0}};
    r.meta.edit.speeds = {{0.2f, 0.6f, 0.5f, 0.1f}};
    r.meta.edit.overlays = {{.end = 1, .text = "Größe", .in = ReplayOverlayAnim::LetterSlam}};
    r.damageRefs = {{0, 2, "Body#1/Shell#2"}, {-1, 0, "Arena:Car#3"}};
    r.props = {{"Arena:Pane#4"}};
    r.level = ReplayLevelManifest{{{7, true, {1, -2, 3}}}, 99};
    r.tracks.resize(2);
    r.tracks[0].truck = r.tracks[1].truck = r.tracks[1].reference = 0;
    r.tracks[1].path = "Wheel#0";

    ReplayTruck& truck = r.trucks.emplace_back();
    truck.name = "Maw", truck.isPlayer = true, truck.rootTrack = 0, truck.payload = Bytes(3), truck.finishTime = 9.5f;
    for (int tick = 0; tick < ticks; tick++) {
        r.tickTimes.push_back(tick * 0.04f);
        r.tracks[0].Record(tick, {tick * 0.7f, std::sin(tick * 0.1f), -500}, Quat::Euler({tick * 9.f, tick * -4.f, 10}));
        r.tracks[1].Record(tick, {1, tick < ticks / 2 ? 0.f : 0.3f, 1}, {});
        ReplayTruck::ForEachList([&](auto& list) { list.push_back(tick * 37 % 251); }, truck);
        truck.score.Record(tick, tick / 5 * 100);
    }
    const auto keyframe =
        std::make_shared<ReplayKeyframe>(ReplayKeyframe{{0}, StateLayer::Of(Bytes(5), {}), {}, {3}, {{1, 2}}});
    r.events = {{.tick = 0, .type = What::Keyframe, .keyframe = keyframe},
                {.tick = 2, .type = What::Hit, .target = 1, .hit = {{1, 2, 3}, {0, -1, 0}, {}, {}, 0.9f, 0}},
                {.tick = 2, .type = What::Failure, .a = 4, .b = 1 << 16 | 2},
                {.tick = 4, .type = What::GlassBreak, .point = {4, 5, 6}},
                {.tick = 5, .type = What::Trick, .text = "big_air"},
                {.tick = 6, .type = What::Scrape, .blob = Bytes(4)}};
    r.AddClockKey(0, 60, -1, true);
    r.meta.duration = r.Duration();
    return recording;
}

}  // namespace game
