// Lays the rounds of an event end to end. What occurs in several of them is one record of the show.
#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "game/replay/recording/replay_recording.h"

using namespace engine;

namespace game {
namespace {

using enum ReplayEventType;

// The place of the item with that key, which is added if there is none.
template <class Key, class T> int Index(std::map<Key, int>& known, Key key, std::vector<T>& list, T item) {
    const auto [found, isNew] = known.try_emplace(std::move(key), int(list.size()));
    if (isNew) list.push_back(std::move(item));
    return found->second;
}

int Mapped(const std::vector<int>& numbers, int number) { return number < 0 ? -1 : numbers.at(number); }

void AppendTrack(ReplayTrack& to, const ReplayTrack& from, int tickBase) {
    if (!to.Ticks.empty() && !from.Ticks.empty() && to.Ticks.back() < tickBase + from.Ticks.front() - 1)
        to.Append(tickBase + from.Ticks.front() - 1, to.Positions.back(), to.Rotations.back());
    for (std::size_t i = 0; i < from.Ticks.size(); i++)
        to.Append(from.Ticks[i] + tickBase, from.Positions[i], from.Rotations[i]);
}

// Between its rounds a truck stands on its wheels, as it was left.
void AppendSamples(ReplayTruck& to, const ReplayTruck& from, int tickBase) {
    const int start = tickBase + from.FirstTick;
    if (to.Rpm.empty()) to.FirstTick = start;
    while (to.FirstTick + to.SampleCount() < start) {
        ReplayTruck::ForEachList([](auto& list) { list.push_back(list.back()); }, to);
        to.Speed.back() = to.Throttle.back() = to.Brake.back() = 0;
        to.Grounded.back() = 0xF;
        for (auto& dust : to.WheelDust) dust.back() = 0;
    }
    ReplayTruck::ForEachList([](auto& list, const auto& more) { list.insert(list.end(), more.begin(), more.end()); }, to,
                             from);
}

void AppendChannel(ReplayChannel& to, const ReplayChannel& from, int tickBase) {
    to.Record(tickBase, 0);
    for (std::size_t i = 0; i < from.Ticks.size(); i++) to.Record(tickBase + from.Ticks[i], from.Values[i]);
}

ReplayMeta ShowMeta(const ReplayRecording& show) {
    const ReplayMeta& first = show.Rounds.front().Source->Meta;
    ReplayMeta meta = show.Rounds.back().Source->Meta;
    meta.Id = first.EventId.empty() ? NewReplayId() : first.EventId;
    meta.CreatedUtc = first.CreatedUtc;
    meta.Duration = show.Duration();
    meta.Round = meta.Score = 0;
    meta.RoundName.clear();
    meta.SeriesName = first.SeriesName == first.RoundName ? "" : first.SeriesName;
    meta.Edit = {};
    meta.Highlights.clear();
    for (const ReplayRound& round : show.Rounds) {
        const ReplayMeta& own = round.Source->Meta;
        meta.Score = int(std::clamp<int64_t>(int64_t(meta.Score) + own.Score, INT32_MIN, INT32_MAX));
        meta.BestCombo = std::max(meta.BestCombo, own.BestCombo);
        for (auto best : {&ReplayMeta::HighestJump, &ReplayMeta::BiggestDamage, &ReplayMeta::HighlightScore})
            meta.*best = std::max(meta.*best, own.*best);
        for (ReplayHighlight highlight : own.Highlights) {
            highlight.Time += round.Offset;
            if (round.Source->HasTruck(highlight.Truck)) highlight.Truck = round.Trucks[highlight.Truck];
            meta.Highlights.push_back(highlight);
        }
    }
    return meta;
}

class ShowCompiler {
public:
    explicit ShowCompiler(ReplayRecording& show) : show(show) {}

    void Add(const ReplayRecording::Shared& source) {
        const ReplayRecording& from = *source;
        round = {
            source, int(show.TickTimes.size()), show.Rounds.empty() ? 0 : show.Duration() + ReplayRecording::RoundGap, {}};
        for (float time : from.TickTimes) show.TickTimes.push_back(time + round.Offset);
        for (const ReplayTruck& truck : from.Trucks) round.Trucks.push_back(ShowTruck(truck));
        MapRefsAndProps(from);
        AddTracks(from);
        AddSamples(from);
        if (round.FirstTick > 0) MendEarlierRounds();
        for (const ReplayEvent& event : from.Events) AddEvent(event);
        for (int tick : from.ClockTicks) show.ClockTicks.push_back(tick + round.FirstTick);
        show.ClockMillis.insert(show.ClockMillis.end(), from.ClockMillis.begin(), from.ClockMillis.end());
        show.ClockModes.insert(show.ClockModes.end(), from.ClockModes.begin(), from.ClockModes.end());
        if (from.Level) show.Level = from.Level;
        show.LiveLevel |= from.LiveLevel;
        show.Rounds.push_back(round);
    }

private:
    using TruckKey = std::tuple<bool, std::string, std::string, Bytes>;

    int ShowTruck(const ReplayTruck& truck) {
        const TruckKey key = truck.IsPlayer ? TruckKey{true, "", "", {}}
                                            : TruckKey{false, truck.Name, truck.PlayerName, truck.Payload.value_or(Bytes())};
        if (const auto known = knownTrucks.find(key);
            known != knownTrucks.end() && !std::ranges::count(round.Trucks, known->second))
            return known->second;
        ReplayTruck& added = show.Trucks.emplace_back();
        added.Name = truck.Name, added.IsPlayer = truck.IsPlayer, added.PlayerName = truck.PlayerName;
        added.Payload = truck.Payload;
        return knownTrucks[key] = int(show.Trucks.size()) - 1;
    }

    void MapRefsAndProps(const ReplayRecording& from) {
        refs.clear(), props.clear();
        for (const ReplayDamageRef& ref : from.DamageRefs) {
            const int truck = Mapped(round.Trucks, ref.Truck);
            refs.push_back(
                Index(knownRefs, {truck, ref.ChildId, ref.Path}, show.DamageRefs, {truck, ref.ChildId, ref.Path}));
        }
        for (const ReplayProp& prop : from.Props) props.push_back(Index(knownProps, prop.Path, show.Props, {prop.Path}));
    }

    void AddTracks(const ReplayRecording& from) {
        tracks.clear();
        for (const ReplayTrack& track : from.Tracks) {
            ReplayTrack fresh;
            fresh.Path = track.Path, fresh.Truck = Mapped(round.Trucks, track.Truck);
            fresh.PieceRef = Mapped(refs, track.PieceRef), fresh.PieceSeq = track.PieceSeq;
            int number = int(show.Tracks.size());
            if (track.PieceRef >= 0) show.Tracks.push_back(fresh);
            else number = Index(knownTracks, {fresh.Truck, fresh.Path}, show.Tracks, fresh);
            ReplayTrack& to = show.Tracks[number];
            // Two of one round may share a path; their samples must not run backwards.
            if (to.Ticks.empty() || to.Ticks.back() < round.FirstTick) AppendTrack(to, track, round.FirstTick);
            tracks.push_back(number);
        }
        for (std::size_t i = 0; i < tracks.size(); i++)
            if (from.Tracks[i].Reference >= 0) show.Tracks[tracks[i]].Reference = tracks.at(from.Tracks[i].Reference);
    }

    void AddSamples(const ReplayRecording& from) {
        for (std::size_t i = 0; i < from.Trucks.size(); i++) {
            const ReplayTruck& truck = from.Trucks[i];
            ReplayTruck& to = show.Trucks[round.Trucks[i]];
            AppendSamples(to, truck, round.FirstTick);
            for (auto channel : ReplayTruck::kChannels) AppendChannel(to.*channel, truck.*channel, round.FirstTick);
            if (truck.RootTrack >= 0) to.RootTrack = tracks.at(truck.RootTrack);
            if (truck.FinishTime > 0) to.FinishTime = truck.FinishTime;
        }
        for (int truck = 0; show.HasTruck(truck); truck++)
            if (!std::ranges::count(round.Trucks, truck)) show.Trucks[truck].Position.Record(round.FirstTick, 0);
    }

    void MendEarlierRounds() {
        for (int truck : round.Trucks) show.Events.push_back({round.FirstTick, FailuresReset, truck});
        for (int ref : damaged) show.Events.push_back({round.FirstTick, Restore, ref});
    }

    void AddEvent(ReplayEvent event) {
        event.Tick += round.FirstTick;
        if (IsDamageEvent(event.Type)) damaged.insert(event.Target = refs.at(event.Target));
        else if (IsPropEvent(event.Type)) event.Target = props.at(event.Target);
        else if (round.Source->HasTruck(event.Target)) event.Target = round.Trucks[event.Target];
        else return;
        if (event.Keyframe) {
            const auto mapped = std::make_shared<ReplayKeyframe>(*event.Keyframe);
            for (int& ref : mapped->Refs) ref = refs.at(ref);
            event.Keyframe = mapped;
        }
        show.Events.push_back(std::move(event));
    }

    ReplayRecording& show;
    std::map<TruckKey, int> knownTrucks;
    std::map<std::tuple<int, int, std::string>, int> knownRefs;
    std::map<std::string, int> knownProps;
    std::map<std::pair<int, std::string>, int> knownTracks;
    std::set<int> damaged;

    // The round that is being added, and the show's numbers for its records.
    ReplayRound round;
    std::vector<int> refs, props, tracks;
};

}  // namespace

ReplayRecording::Shared ReplayRecording::Compile(std::span<const Shared> rounds) {
    const auto show = std::make_shared<ReplayRecording>();
    ShowCompiler compiler(*show);
    for (const Shared& round : rounds)
        if (!round->TickTimes.empty()) compiler.Add(round);
    if (!show->Rounds.empty()) show->Meta = ShowMeta(*show);
    return show;
}

ReplayRecording::Shared ReplayRecording::WithRound(const ReplayRecording* show, Shared round) {
    std::vector<Shared> rounds;
    if (show)
        for (const ReplayRound& old : show->Rounds) rounds.push_back(old.Source);
    const bool replaces = std::erase_if(rounds, [&](const Shared& old) { return old->Meta.Id == round->Meta.Id; }) > 0;
    rounds.push_back(std::move(round));
    std::ranges::sort(rounds, {}, [](const Shared& one) { return one->Meta.Round; });
    const Shared compiled = Compile(rounds);
    if (replaces) compiled->Meta.Edit = show->Meta.Edit;
    return compiled;
}

}  // namespace game
