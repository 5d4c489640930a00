#pragma once

#include "game/replay/recording/replay_recording.h"

namespace game {

// A made-up run with something of everything: the player's truck with a wheel, tumbling along, and a car that is crushed.
inline ReplayRecording::Shared SampleRecording(int ticks, std::string id = "run") {
    using namespace engine;
    using What = ReplayEventType;
    const auto recording = std::make_shared<ReplayRecording>();
    ReplayRecording& r = *recording;
    r.Meta.Id = std::move(id), r.Meta.LevelName = "Quarry", r.Meta.Score = 1200;
    r.Meta.Highlights = {{"air", 0.2f, 1, 16, 0}};
    r.Meta.Edit.Speeds = {{0.2f, 0.6f, 0.5f, 0.1f}};
    r.Meta.Edit.Overlays = {{.End = 1, .Text = "Größe", .In = ReplayOverlayAnim::LetterSlam}};
    r.DamageRefs = {{0, 2, "Body#1/Shell#2"}, {-1, 0, "Arena:Car#3"}};
    r.Props = {{"Arena:Pane#4"}};
    r.Level = ReplayLevelManifest{{{7, true, {1, -2, 3}}}, 99};
    r.Tracks.resize(2);
    r.Tracks[0].Truck = r.Tracks[1].Truck = r.Tracks[1].Reference = 0;
    r.Tracks[1].Path = "Wheel#0";

    ReplayTruck& truck = r.Trucks.emplace_back();
    truck.Name = "Maw", truck.IsPlayer = true, truck.RootTrack = 0, truck.Payload = Bytes(3), truck.FinishTime = 9.5f;
    for (int tick = 0; tick < ticks; tick++) {
        r.TickTimes.push_back(tick * 0.04f);
        r.Tracks[0].Record(tick, {tick * 0.7f, std::sin(tick * 0.1f), -500}, Quat::Euler({tick * 9.f, tick * -4.f, 10}));
        r.Tracks[1].Record(tick, {1, tick < ticks / 2 ? 0.f : 0.3f, 1}, {});
        ReplayTruck::ForEachList([&](auto& list) { list.push_back(tick * 37 % 251); }, truck);
        truck.Score.Record(tick, tick / 5 * 100);
    }
    const auto keyframe = std::make_shared<ReplayKeyframe>(ReplayKeyframe{{0}, Bytes(5), Bytes(2), {3}, {{1, 2}}});
    r.Events = {{.Tick = 0, .Type = What::Keyframe, .Keyframe = keyframe},
                {.Tick = 2, .Type = What::Hit, .Target = 1, .Hit = {{1, 2, 3}, {0, -1, 0}, {}, {}, 0.9f, 0}},
                {.Tick = 2, .Type = What::Failure, .A = 4, .B = 1 << 16 | 2},
                {.Tick = 4, .Type = What::GlassBreak, .Point = {4, 5, 6}},
                {.Tick = 5, .Type = What::Trick, .Text = "big_air"},
                {.Tick = 6, .Type = What::Scrape, .Blob = Bytes(4)}};
    r.AddClockKey(0, 60, -1, true);
    r.Meta.Duration = r.Duration();
    return recording;
}

}  // namespace game
