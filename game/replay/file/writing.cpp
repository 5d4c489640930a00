#include <algorithm>
#include <unordered_map>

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
    out.Var(channel.ticks.size());
    for (std::size_t i = 0; i < channel.ticks.size(); i++) {
        out.Var(channel.ticks[i] - (i ? channel.ticks[i - 1] : 0));
        out.Zig(int64_t(channel.values[i]) - (i ? channel.values[i - 1] : 0));
    }
}

void WriteTruck(Writer& out, const ReplayTruck& truck) {
    out.Text(truck.name);
    out.Raw(truck.isPlayer);
    out.Text(truck.playerName);
    truck.payload ? out.Blob(*truck.payload) : out.NoBlob();
    out.Var(truck.firstTick);
    out.Zig(truck.rootTrack);
    const std::size_t samples = truck.rpm.size();
    out.Var(samples);
    out.DeltaInts(truck.rpm, samples, std::identity());
    out.DeltaInts(truck.speed, samples, Scaled(kSpeedScale));
    out.DeltaInts(truck.throttle, samples, std::identity());
    out.DeltaInts(truck.brake, samples, std::identity());
    for (std::size_t i = 0; i < samples; i++) out.Raw(truck.grounded.at(i));
    for (int wheel = 0; wheel < ReplayTruck::WheelCount; wheel++) {
        out.DeltaInts(truck.wheelSpin[wheel], samples, Scaled(kSpinScale));
        out.DeltaInts(truck.wheelSteer[wheel], samples, Scaled(kSteerScale));
        out.DeltaInts(truck.wheelDust[wheel], samples, std::identity());
    }
    for (auto channel : ReplayTruck::kChannels) WriteChannel(out, truck.*channel);
    out.Raw(truck.finishTime);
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
    out.Text(track.path);
    for (int number : {track.truck, track.reference, track.pieceRef, track.pieceSeq}) out.Zig(number);
    out.Var(track.ticks.size());
    out.Ticks(track.ticks);
    for (float Vec3::* axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
        std::vector<int> millimetres;
        for (const Vec3& position : track.positions)
            millimetres.push_back(RoundToInt(position.*axis * ReplayRecording::PositionScale));
        out.Predicted(millimetres);
    }
    std::array<std::vector<int>, 3> others;
    for (Quat rotation : track.rotations) out.Raw(PackSmallestThree(rotation, others));
    for (const std::vector<int>& values : others) out.Predicted(values);
}

// Numbers layers so that each comes after the one below it. That includes layers of keyframes that were trimmed away, since
// others build on them.
class Layers {
public:
    void Add(const StateLayer* layer) {
        if (!layer || numbers_.contains(layer)) return;
        Add(layer->Below().get());
        numbers_[layer] = int(all_.size());
        all_.push_back(layer);
    }
    int NumberOf(const StateLayer* layer) const { return layer ? numbers_.at(layer) : -1; }

    void Write(Writer& out) const {
        out.Var(all_.size());
        for (const StateLayer* layer : all_) {
            out.Zig(NumberOf(layer->Below().get()));
            out.VarU(layer->Size());
            out.Blob(layer->Difference());
        }
    }

private:
    std::vector<const StateLayer*> all_;
    std::unordered_map<const StateLayer*, int> numbers_;
};

void WriteKeyframe(Writer& out, const ReplayKeyframe& keyframe, const Layers& layers) {
    out.Var(keyframe.refs.size());
    for (std::size_t i = 0; i < keyframe.refs.size(); i++) {
        out.Var(keyframe.refs[i]);
        out.Var(keyframe.nextSeq.at(i));
        out.Var(keyframe.hangingSeqs.at(i).size());
        for (int seq : keyframe.hangingSeqs[i]) out.Var(seq);
    }
    for (const StateLayer::Shared& state : {keyframe.meshState, keyframe.scrape}) out.Zig(layers.NumberOf(state.get()));
}

void WriteEventPayload(Writer& out, const ReplayEvent& event, const Layers& layers) {
    using enum ReplayEventType;
    switch (event.type) {
        case Hit:
            for (Vec3 vector : {event.hit.position, event.hit.direction, event.hit.normal, event.hit.velocity})
                out.Raw(vector);
            out.Raw(event.hit.power);
            return out.Zig(event.hit.childId);
        case PieceBreak:
        case WheelRemoved:
        case PropClock: return out.Zig(event.a);
        case Failure:
        case Combo: return out.Zig(event.a), out.Zig(event.b);
        case Keyframe: return WriteKeyframe(out, *event.keyframe, layers);
        case Scrape: return out.Blob(event.blob);
        case GlassBreak: return out.Raw(event.point);
        case Trick: return out.Text(event.text);
        default: return;
    }
}

void WriteClock(Writer& out, const ReplayRecording& recording) {
    out.Var(recording.clockTicks.size());
    for (std::size_t i = 0; i < recording.clockTicks.size(); i++) {
        out.Var(recording.clockTicks[i] - (i ? recording.clockTicks[i - 1] : 0));
        out.Zig(int64_t(recording.clockMillis[i]) - (i ? recording.clockMillis[i - 1] : 0));
        out.Raw(recording.clockModes[i]);
    }
}

void WriteManifest(Writer& out, const ReplayLevelManifest& manifest) {
    out.Raw(manifest.fingerprint);
    out.Var(manifest.objects.size());
    for (const ReplayLevelObject& object : manifest.objects) {
        out.Raw(object.key);
        out.Raw(object.movable);
        for (int cell : object.cell) out.Zig(cell);
    }
}

}  // namespace

void WriteBody(Writer& out, const ReplayRecording& recording) {
    out.Text(ToJson(recording.meta));
    WriteTicks(out, recording.tickTimes);
    out.Var(recording.trucks.size());
    for (const ReplayTruck& truck : recording.trucks) WriteTruck(out, truck);
    out.Var(recording.damageRefs.size());
    for (const ReplayDamageRef& ref : recording.damageRefs) out.Zig(ref.truck), out.Zig(ref.childId), out.Text(ref.path);
    out.Var(recording.props.size());
    for (const ReplayProp& prop : recording.props) out.Text(prop.path);
    out.Var(recording.tracks.size());
    for (const ReplayTrack& track : recording.tracks) WriteTrack(out, track);
    Layers layers;
    for (const ReplayEvent& event : recording.events)
        if (event.keyframe) layers.Add(event.keyframe->meshState.get()), layers.Add(event.keyframe->scrape.get());
    layers.Write(out);
    out.Var(recording.events.size());
    for (int before = 0; const ReplayEvent& event : recording.events) {
        out.Var(event.tick - std::exchange(before, event.tick));
        out.Raw(event.type);
        out.Zig(event.target);
        WriteEventPayload(out, event, layers);
    }
    WriteClock(out, recording);
    out.Raw(recording.level.has_value());
    if (recording.level) WriteManifest(out, *recording.level);
}

}  // namespace game::ReplayFile
