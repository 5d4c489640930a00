// Reads numbers as they are; checking.cpp checks the whole afterwards.
#include <algorithm>
#include <map>

#include "game/driving/damage/mesh_state.h"
#include "game/framework/util/budgets.h"
#include "game/replay/edit/texts.h"
#include "game/replay/file/body.h"

using namespace engine;

namespace game::ReplayFile {
namespace {

using Format = ReplayRecording;

constexpr Budget kStates{500'000, "states"};  // states of keyframes; an empty one takes 130 bytes of memory

auto Unscaled(float scale) {
    return [scale](int value) { return float(value) / scale; };
}

// Checks the count first: an empty record takes a few bytes in the file, but hundreds in memory.
template <class T> std::vector<T>& Resized(std::vector<T>& list, Reader& in, const Budget& most) {
    const std::size_t count = in.Count();
    most.Check(count);
    list.resize(count);
    return list;
}

// A text that viewers will read.
std::string Words(Reader& in) {
    std::string text = in.Text();
    CutText(text);
    return text;
}

void ReadChannel(Reader& in, ReplayChannel& channel) {
    int tick = 0, value = 0;
    for (std::size_t keys = in.Count(2); keys > 0; keys--) {
        channel.ticks.push_back(tick = in.Add(tick, in.Var()));
        channel.values.push_back(value = in.Add(value, in.Zig()));
    }
}

void ReadTruck(Reader& in, int version, ReplayTruck& truck) {
    truck.name = Words(in);
    truck.isPlayer = in.Bool();
    if (version >= Format::PlayerNameVersion) truck.playerName = Words(in);
    truck.payload = in.Blob();
    truck.firstTick = in.Var();
    truck.rootTrack = in.Zig();
    const std::size_t samples = in.Count(13);
    in.DeltaInts(truck.rpm, samples, std::identity());
    in.DeltaInts(truck.speed, samples, Unscaled(kSpeedScale));
    in.DeltaInts(truck.throttle, samples, std::identity());
    in.DeltaInts(truck.brake, samples, std::identity());
    for (std::byte bits : in.Take(samples)) truck.grounded.push_back(uint8_t(bits));
    for (int wheel = 0; wheel < ReplayTruck::WheelCount; wheel++) {
        in.DeltaInts(truck.wheelSpin[wheel], samples, Unscaled(kSpinScale));
        in.DeltaInts(truck.wheelSteer[wheel], samples, Unscaled(kSteerScale));
        if (version >= Format::CompactFormatVersion) in.DeltaInts(truck.wheelDust[wheel], samples, std::identity());
        else truck.wheelDust[wheel].resize(samples);
    }
    if (version < Format::LiveStateVersion) return;
    for (auto channel : ReplayTruck::kChannels) ReadChannel(in, truck.*channel);
    truck.finishTime = in.Raw<float>();
}

Quat Unit(Quat q) {
    const float length = std::sqrt(Dot(q, q));
    return length > 1e-6f ? Quat{q.x / length, q.y / length, q.z / length, q.w / length} : Quat{};
}

Quat UnpackSmallestThree(int largest, std::array<int, 3> others) {
    if (largest > 3) throw InvalidData("A rotation in the replay is none.");
    float parts[4], square = 0;
    for (int i = 0, next = 0; i < 4; i++) {
        parts[i] = i == largest ? 0 : float(others[next++]) / Format::SmallestThreeScale;
        square += parts[i] * parts[i];
    }
    parts[largest] = std::sqrt(std::max(0.f, 1 - square));
    return Unit({parts[0], parts[1], parts[2], parts[3]});
}

void ReadTrackSamples(Reader& in, ReplayTrack& track) {
    const std::size_t count = in.Count(8);
    track.ticks = in.Ticks(count);
    const std::vector<int> x = in.Predicted(count), y = in.Predicted(count), z = in.Predicted(count);
    const Span largest = in.Take(count);
    const std::vector<int> a = in.Predicted(count), b = in.Predicted(count), c = in.Predicted(count);
    for (std::size_t i = 0; i < count; i++) {
        track.positions.push_back(Vec3{float(x[i]), float(y[i]), float(z[i])} / Format::PositionScale);
        track.rotations.push_back(UnpackSmallestThree(int(largest[i]), {a[i], b[i], c[i]}));
    }
}

void ReadLegacyTrackSamples(Reader& in, ReplayTrack& track) {
    constexpr float kRotationScale = 32767;
    const std::size_t count = in.Count(8);
    track.ticks = in.Ticks(count);
    const auto next = [&](int& sum, float scale) { return float(sum = in.Add(sum, in.Zig())) / scale; };
    for (int x = 0, y = 0, z = 0; track.positions.size() < count;)
        track.positions.push_back(
            {next(x, Format::PositionScale), next(y, Format::PositionScale), next(z, Format::PositionScale)});
    for (int x = 0, y = 0, z = 0, w = 0; track.rotations.size() < count;)
        track.rotations.push_back(
            Unit({next(x, kRotationScale), next(y, kRotationScale), next(z, kRotationScale), next(w, kRotationScale)}));
}

void ReadTrack(Reader& in, int version, ReplayTrack& track) {
    track.path = in.Text();
    track.truck = in.Zig();
    track.reference = in.Zig();
    if (version < Format::CompactFormatVersion) return ReadLegacyTrackSamples(in, track);
    track.pieceRef = in.Zig();
    track.pieceSeq = in.Zig();
    ReadTrackSamples(in, track);
}

// Reads the states of keyframes.
class Layers {
public:
    Layers(Reader& in, int version) : areListed_(version >= Format::LayersVersion) {
        std::size_t count = areListed_ ? in.Count(3) : 0;
        for (kStates.Check(count); count > 0; count--) {
            const StateLayer::Shared below = At(in.Zig());
            const std::size_t size = in.VarU();
            all_.push_back(StateLayer::From(below, size, in.Blob().value_or(Bytes())));
            if (!all_.back()) throw InvalidData("A state in the replay is none.");
        }
    }

    void Read(Reader& in, ReplayKeyframe& keyframe) {
        if (areListed_) {
            keyframe.meshState = At(in.Zig()), keyframe.scrape = At(in.Zig());
            return;
        }
        // Files store changes against the last state; those of old versions have each state whole.
        auto& [meshState, scrape] = latest_[keyframe.refs.empty() ? -1 : keyframe.refs[0]];
        if (const auto state = InflateMeshState(in.Blob().value_or(Bytes()))) {
            room_ -= std::min(room_, state->size());
            if (!room_) throw InvalidData("The replay is too large.");
            keyframe.meshState = meshState = StateLayer::Of(*state, meshState);
        }
        if (const auto stamps = in.Blob()) keyframe.scrape = scrape = StateLayer::Of(*stamps, scrape);
    }

private:
    StateLayer::Shared At(int number) const {
        if (number < -1 || number >= int(all_.size())) throw InvalidData("A state of the replay is missing.");
        return number < 0 ? nullptr : all_[std::size_t(number)];
    }

    bool areListed_;
    std::vector<StateLayer::Shared> all_;
    // the last state by the first mesh of the keyframe
    std::map<int, std::pair<StateLayer::Shared, StateLayer::Shared>> latest_;
    std::size_t room_ = 512 << 20;  // bytes that all states together may have when they are unpacked
};

std::shared_ptr<ReplayKeyframe> ReadKeyframe(Reader& in, Layers& layers) {
    const auto keyframe = std::make_shared<ReplayKeyframe>();
    for (std::size_t refs = in.Count(3); refs > 0; refs--) {
        keyframe->refs.push_back(in.Var());
        keyframe->nextSeq.push_back(in.Var());
        for (int& seq : keyframe->hangingSeqs.emplace_back(in.Count())) seq = in.Var();
    }
    layers.Read(in, *keyframe);
    return keyframe;
}

void ReadEventPayload(Reader& in, ReplayEvent& event, Layers& layers) {
    using enum ReplayEventType;
    switch (event.type) {
        case Hit:
            event.hit = {in.Raw<Vec3>(), in.Raw<Vec3>(), in.Raw<Vec3>(), in.Raw<Vec3>(), in.Raw<float>(), in.Zig()};
            break;
        case PieceBreak:
        case WheelRemoved:
        case PropClock: event.a = in.Zig(); break;
        case Failure:
        case Combo: event.a = in.Zig(), event.b = in.Zig(); break;
        case Keyframe: event.keyframe = ReadKeyframe(in, layers); break;
        case Scrape: event.blob = in.Blob().value_or(Bytes()); break;
        case GlassBreak: event.point = in.Raw<Vec3>(); break;
        case Trick: event.text = Words(in); break;
        default: break;
    }
}

void ReadClock(Reader& in, ReplayRecording& recording) {
    int tick = 0, millis = 0;
    for (std::size_t keys = in.Count(3); keys > 0; keys--) {
        recording.clockTicks.push_back(tick = in.Add(tick, in.Var()));
        recording.clockMillis.push_back(millis = in.Add(millis, in.Zig()));
        recording.clockModes.push_back(in.Raw<uint8_t>());
    }
}

void ReadManifest(Reader& in, ReplayLevelManifest& manifest) {
    manifest.fingerprint = in.Raw<uint64_t>();
    for (ReplayLevelObject& object : Resized(manifest.objects, in, Budgets::kThings))
        object = {in.Raw<uint32_t>(), in.Bool(), {in.Zig(), in.Zig(), in.Zig()}};
}

}  // namespace

void ReadBody(Reader& in, int version, ReplayRecording& recording) {
    recording.meta = ReadMeta(in.Text());
    for (double microseconds = 0; float& time : Resized(recording.tickTimes, in, Budgets::kTicks))
        time = float((microseconds += double(in.ZigLong())) * 1e-6);
    for (ReplayTruck& truck : Resized(recording.trucks, in, Budgets::kReplayTrucks)) ReadTruck(in, version, truck);
    for (ReplayDamageRef& ref : Resized(recording.damageRefs, in, Budgets::kThings)) ref = {in.Zig(), in.Zig(), in.Text()};
    if (version >= Format::CompactFormatVersion)
        for (ReplayProp& prop : Resized(recording.props, in, Budgets::kThings)) prop.path = in.Text();
    for (ReplayTrack& track : Resized(recording.tracks, in, Budgets::kThings)) ReadTrack(in, version, track);
    Layers layers(in, version);
    for (int tick = 0; ReplayEvent & event : Resized(recording.events, in, Budgets::kEvents)) {
        event.tick = tick = in.Add(tick, in.Var());
        event.type = in.Raw<ReplayEventType>();
        event.target = in.Zig();
        ReadEventPayload(in, event, layers);
    }
    if (version >= Format::LiveStateVersion) ReadClock(in, recording);
    if (version >= Format::LevelManifestVersion && in.Bool()) ReadManifest(in, recording.level.emplace());
}

}  // namespace game::ReplayFile
