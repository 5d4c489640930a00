#include <algorithm>

#include "engine/types/codec.h"
#include "game/replay/file/body.h"

using namespace engine;

namespace game::ReplayFile {
namespace {

auto Scaled(float scale) {
    return [scale](float value) { return RoundToInt(value * scale); };
}

void WriteTicks(Writer& out, std::span<const float> times) {
    out.Var(times.size());
    for (int64_t before = 0; float time : times) {
        const auto microseconds = int64_t(std::nearbyint(double(time) * 1e6));
        out.Zig(microseconds - std::exchange(before, microseconds));
    }
}

void WriteChannel(Writer& out, const ReplayChannel& channel) {
    out.Var(channel.Ticks.size());
    for (std::size_t i = 0; i < channel.Ticks.size(); i++) {
        out.Var(channel.Ticks[i] - (i ? channel.Ticks[i - 1] : 0));
        out.Zig(int64_t(channel.Values[i]) - (i ? channel.Values[i - 1] : 0));
    }
}

void WriteTruck(Writer& out, const ReplayTruck& truck) {
    out.Text(truck.Name);
    out.Raw(truck.IsPlayer);
    out.Text(truck.PlayerName);
    truck.Payload ? out.Blob(*truck.Payload) : out.NoBlob();
    out.Var(truck.FirstTick);
    out.Zig(truck.RootTrack);
    const std::size_t samples = truck.Rpm.size();
    out.Var(samples);
    out.DeltaInts(truck.Rpm, samples, std::identity());
    out.DeltaInts(truck.Speed, samples, Scaled(kSpeedScale));
    out.DeltaInts(truck.Throttle, samples, std::identity());
    out.DeltaInts(truck.Brake, samples, std::identity());
    for (std::size_t i = 0; i < samples; i++) out.Raw(truck.Grounded.at(i));
    for (int wheel = 0; wheel < ReplayTruck::WheelCount; wheel++) {
        out.DeltaInts(truck.WheelSpin[wheel], samples, Scaled(kSpinScale));
        out.DeltaInts(truck.WheelSteer[wheel], samples, Scaled(kSteerScale));
        out.DeltaInts(truck.WheelDust[wheel], samples, std::identity());
    }
    for (auto channel : ReplayTruck::kChannels) WriteChannel(out, truck.*channel);
    out.Raw(truck.FinishTime);
}

// The largest part of a rotation follows from the other three, once it is made positive.
uint8_t PackSmallestThree(Quat rotation, std::array<std::vector<int>, 3>& others) {
    const float parts[] = {rotation.x, rotation.y, rotation.z, rotation.w};
    const float* const largest = std::ranges::max_element(parts, {}, [](float part) { return std::abs(part); });
    const float sign = *largest < 0 ? -1 : 1;
    for (auto next = others.begin(); const float& part : parts)
        if (&part != largest)
            next++->push_back(std::clamp(RoundToInt(sign * part * ReplayRecording::SmallestThreeScale), -2047, 2047));
    return uint8_t(largest - parts);
}

void WriteTrack(Writer& out, const ReplayTrack& track) {
    out.Text(track.Path);
    for (int number : {track.Truck, track.Reference, track.PieceRef, track.PieceSeq}) out.Zig(number);
    out.Var(track.Ticks.size());
    out.Ticks(track.Ticks);
    for (float Vec3::* axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
        std::vector<int> millimetres;
        for (const Vec3& position : track.Positions)
            millimetres.push_back(RoundToInt(position.*axis * ReplayRecording::PositionScale));
        out.Predicted(millimetres);
    }
    std::array<std::vector<int>, 3> others;
    for (Quat rotation : track.Rotations) out.Raw(PackSmallestThree(rotation, others));
    for (const std::vector<int>& values : others) out.Predicted(values);
}

void WriteKeyframe(Writer& out, const ReplayKeyframe& keyframe) {
    out.Var(keyframe.Refs.size());
    for (std::size_t i = 0; i < keyframe.Refs.size(); i++) {
        out.Var(keyframe.Refs[i]);
        out.Var(keyframe.NextSeq.at(i));
        out.Var(keyframe.HangingSeqs.at(i).size());
        for (int seq : keyframe.HangingSeqs[i]) out.Var(seq);
    }
    out.Blob(keyframe.MeshState);
    keyframe.Scrape.empty() ? out.NoBlob() : out.Blob(keyframe.Scrape);
}

void WriteEventPayload(Writer& out, const ReplayEvent& event) {
    using enum ReplayEventType;
    switch (event.Type) {
        case Hit:
            for (Vec3 vector : {event.Hit.position, event.Hit.direction, event.Hit.normal, event.Hit.velocity})
                out.Raw(vector);
            out.Raw(event.Hit.power);
            return out.Zig(event.Hit.childId);
        case PieceBreak:
        case WheelRemoved:
        case PropClock: return out.Zig(event.A);
        case Failure:
        case Combo: return out.Zig(event.A), out.Zig(event.B);
        case Keyframe: return WriteKeyframe(out, *event.Keyframe);
        case Scrape: return out.Blob(event.Blob);
        case GlassBreak: return out.Raw(event.Point);
        case Trick: return out.Text(event.Text);
        default: return;
    }
}

void WriteClock(Writer& out, const ReplayRecording& recording) {
    out.Var(recording.ClockTicks.size());
    for (std::size_t i = 0; i < recording.ClockTicks.size(); i++) {
        out.Var(recording.ClockTicks[i] - (i ? recording.ClockTicks[i - 1] : 0));
        out.Zig(int64_t(recording.ClockMillis[i]) - (i ? recording.ClockMillis[i - 1] : 0));
        out.Raw(recording.ClockModes[i]);
    }
}

void WriteManifest(Writer& out, const ReplayLevelManifest& manifest) {
    out.Raw(manifest.Fingerprint);
    out.Var(manifest.Objects.size());
    for (const ReplayLevelObject& object : manifest.Objects) {
        out.Raw(object.Key);
        out.Raw(object.Movable);
        for (int cell : object.Cell) out.Zig(cell);
    }
}

}  // namespace

void WriteBody(Writer& out, const ReplayRecording& recording) {
    out.Text(ToJson(recording.Meta));
    WriteTicks(out, recording.TickTimes);
    out.Var(recording.Trucks.size());
    for (const ReplayTruck& truck : recording.Trucks) WriteTruck(out, truck);
    out.Var(recording.DamageRefs.size());
    for (const ReplayDamageRef& ref : recording.DamageRefs) out.Zig(ref.Truck), out.Zig(ref.ChildId), out.Text(ref.Path);
    out.Var(recording.Props.size());
    for (const ReplayProp& prop : recording.Props) out.Text(prop.Path);
    out.Var(recording.Tracks.size());
    for (const ReplayTrack& track : recording.Tracks) WriteTrack(out, track);
    out.Var(recording.Events.size());
    for (int before = 0; const ReplayEvent& event : recording.Events) {
        out.Var(event.Tick - std::exchange(before, event.Tick));
        out.Raw(event.Type);
        out.Zig(event.Target);
        WriteEventPayload(out, event);
    }
    WriteClock(out, recording);
    out.Raw(recording.Level.has_value());
    if (recording.Level) WriteManifest(out, *recording.Level);
}

}  // namespace game::ReplayFile
