// Joins the recordings of an event's rounds to one show. Trucks and things that occur in several rounds are listed once.
#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "game/replay/recording/replay_recording.h"

using namespace engine;

namespace game {
namespace {

using enum ReplayEventType;

// The index of the item with this key, which is added if there is none.
template <class Key, class T> int Index(std::map<Key, int>& known, Key key, std::vector<T>& list, T item) {
    const auto [found, isNew] = known.try_emplace(std::move(key), int(list.size()));
    if (isNew) list.push_back(std::move(item));
    return found->second;
}

int Mapped(const std::vector<int>& numbers, int number) { return number < 0 ? -1 : numbers.at(number); }

void AppendTrack(ReplayTrack& to, const ReplayTrack& from, int tickBase) {
    if (!to.ticks.empty() && !from.ticks.empty() && to.ticks.back() < tickBase + from.ticks.front() - 1)
        to.Append(tickBase + from.ticks.front() - 1, to.positions.back(), to.rotations.back());
    for (std::size_t i = 0; i < from.ticks.size(); i++)
        to.Append(from.ticks[i] + tickBase, from.positions[i], from.rotations[i]);
}

// Between its rounds the truck stands where it was, on its wheels and with nobody on the pedals.
void AppendSamples(ReplayTruck& to, const ReplayTruck& from, int tickBase) {
    const int start = tickBase + from.firstTick;
    if (to.rpm.empty()) to.firstTick = start;
    while (to.firstTick + to.SampleCount() < start) {
        ReplayTruck::ForEachList([](auto& list) { list.push_back(list.back()); }, to);
        to.speed.back() = to.throttle.back() = to.brake.back() = 0;
        to.grounded.back() = 0xF;
        for (auto& dust : to.wheelDust) dust.back() = 0;
    }
    ReplayTruck::ForEachList([](auto& list, const auto& more) { list.insert(list.end(), more.begin(), more.end()); }, to,
                             from);
}

void AppendChannel(ReplayChannel& to, const ReplayChannel& from, int tickBase) {
    to.Record(tickBase, 0);
    for (std::size_t i = 0; i < from.ticks.size(); i++) to.Record(tickBase + from.ticks[i], from.values[i]);
}

ReplayMeta ShowMeta(const ReplayRecording& show) {
    const ReplayMeta& first = show.rounds.front().source->meta;
    ReplayMeta meta = show.rounds.back().source->meta;
    meta.id = first.eventId.empty() ? NewReplayId() : first.eventId;
    meta.createdUtc = first.createdUtc;
    meta.duration = show.Duration();
    meta.round = meta.score = 0;
    meta.roundName.clear();
    meta.seriesName = first.seriesName == first.roundName ? "" : first.seriesName;
    meta.edit = {};
    meta.highlights.clear();
    for (const ReplayRound& round : show.rounds) {
        const ReplayMeta& own = round.source->meta;
        meta.score = int(std::clamp<int64_t>(int64_t(meta.score) + own.score, INT32_MIN, INT32_MAX));
        meta.bestCombo = std::max(meta.bestCombo, own.bestCombo);
        for (auto best : {&ReplayMeta::highestJump, &ReplayMeta::biggestDamage, &ReplayMeta::highlightScore})
            meta.*best = std::max(meta.*best, own.*best);
        for (ReplayHighlight highlight : own.highlights) {
            highlight.time += round.offset;
            if (round.source->HasTruck(highlight.truck)) highlight.truck = round.trucks[highlight.truck];
            meta.highlights.push_back(highlight);
        }
    }
    return meta;
}

class ShowCompiler {
public:
    explicit ShowCompiler(ReplayRecording& show) : show_(show) {}

    void Add(const ReplayRecording::Shared& source) {
        const ReplayRecording& from = *source;
        round_ = {source,
                  int(show_.tickTimes.size()),
                  show_.rounds.empty() ? 0 : show_.Duration() + ReplayRecording::RoundGap,
                  {}};
        for (float time : from.tickTimes) show_.tickTimes.push_back(time + round_.offset);
        for (const ReplayTruck& truck : from.trucks) round_.trucks.push_back(ShowTruck(truck));
        MapRefsAndProps(from);
        AddTracks(from);
        AddSamples(from);
        if (round_.firstTick > 0) MendEarlierRounds();
        for (const ReplayEvent& event : from.events) AddEvent(event);
        for (int tick : from.clockTicks) show_.clockTicks.push_back(tick + round_.firstTick);
        show_.clockMillis.insert(show_.clockMillis.end(), from.clockMillis.begin(), from.clockMillis.end());
        show_.clockModes.insert(show_.clockModes.end(), from.clockModes.begin(), from.clockModes.end());
        if (from.level) show_.level = from.level;
        show_.liveLevel |= from.liveLevel;
        show_.rounds.push_back(round_);
    }

private:
    using TruckKey = std::tuple<bool, std::string, std::string, Bytes>;

    int ShowTruck(const ReplayTruck& truck) {
        const TruckKey key = truck.isPlayer ? TruckKey{true, "", "", {}}
                                            : TruckKey{false, truck.name, truck.playerName, truck.payload.value_or(Bytes())};
        if (const auto known = knownTrucks_.find(key);
            known != knownTrucks_.end() && !std::ranges::count(round_.trucks, known->second))
            return known->second;
        ReplayTruck& added = show_.trucks.emplace_back();
        added.name = truck.name, added.isPlayer = truck.isPlayer, added.playerName = truck.playerName;
        added.payload = truck.payload;
        return knownTrucks_[key] = int(show_.trucks.size()) - 1;
    }

    void MapRefsAndProps(const ReplayRecording& from) {
        refs_.clear(), props_.clear();
        for (const ReplayDamageRef& ref : from.damageRefs) {
            const int truck = Mapped(round_.trucks, ref.truck);
            refs_.push_back(
                Index(knownRefs_, {truck, ref.childId, ref.path}, show_.damageRefs, {truck, ref.childId, ref.path}));
        }
        for (const ReplayProp& prop : from.props) props_.push_back(Index(knownProps_, prop.path, show_.props, {prop.path}));
    }

    void AddTracks(const ReplayRecording& from) {
        tracks_.clear();
        for (const ReplayTrack& track : from.tracks) {
            ReplayTrack fresh;
            fresh.path = track.path, fresh.truck = Mapped(round_.trucks, track.truck);
            fresh.pieceRef = Mapped(refs_, track.pieceRef), fresh.pieceSeq = track.pieceSeq;
            int number = int(show_.tracks.size());
            if (track.pieceRef >= 0) show_.tracks.push_back(fresh);
            else number = Index(knownTracks_, {fresh.truck, fresh.path}, show_.tracks, fresh);
            ReplayTrack& to = show_.tracks[number];
            // Two tracks of one round may have the same path, but samples must not run backwards. Then only the first is
            // kept.
            if (to.ticks.empty() || to.ticks.back() < round_.firstTick) AppendTrack(to, track, round_.firstTick);
            tracks_.push_back(number);
        }
        for (std::size_t i = 0; i < tracks_.size(); i++)
            if (from.tracks[i].reference >= 0) show_.tracks[tracks_[i]].reference = tracks_.at(from.tracks[i].reference);
    }

    void AddSamples(const ReplayRecording& from) {
        for (std::size_t i = 0; i < from.trucks.size(); i++) {
            const ReplayTruck& truck = from.trucks[i];
            ReplayTruck& to = show_.trucks[round_.trucks[i]];
            AppendSamples(to, truck, round_.firstTick);
            for (auto channel : ReplayTruck::kChannels) AppendChannel(to.*channel, truck.*channel, round_.firstTick);
            if (truck.rootTrack >= 0) to.rootTrack = tracks_.at(truck.rootTrack);
            if (truck.finishTime > 0) to.finishTime = truck.finishTime;
        }
        for (int truck = 0; show_.HasTruck(truck); truck++)
            if (!std::ranges::count(round_.trucks, truck)) show_.trucks[truck].position.Record(round_.firstTick, 0);
    }

    void MendEarlierRounds() {
        for (int truck : round_.trucks) show_.events.push_back({round_.firstTick, FailuresReset, truck});
        for (int ref : damaged_) show_.events.push_back({round_.firstTick, Restore, ref});
    }

    void AddEvent(ReplayEvent event) {
        event.tick += round_.firstTick;
        if (IsDamageEvent(event.type)) damaged_.insert(event.target = refs_.at(event.target));
        else if (IsPropEvent(event.type)) event.target = props_.at(event.target);
        else if (round_.source->HasTruck(event.target)) event.target = round_.trucks[event.target];
        else return;
        if (event.keyframe) {
            const auto mapped = std::make_shared<ReplayKeyframe>(*event.keyframe);
            for (int& ref : mapped->refs) ref = refs_.at(ref);
            event.keyframe = mapped;
        }
        show_.events.push_back(std::move(event));
    }

    ReplayRecording& show_;
    std::map<TruckKey, int> knownTrucks_;
    std::map<std::tuple<int, int, std::string>, int> knownRefs_;
    std::map<std::string, int> knownProps_;
    std::map<std::pair<int, std::string>, int> knownTracks_;
    std::set<int> damaged_;

    // The round that is being added, and for each of its records the number in the show.
    ReplayRound round_;
    std::vector<int> refs_, props_, tracks_;
};

}  // namespace

ReplayRecording::Shared ReplayRecording::Compile(std::span<const Shared> rounds) {
    const auto show = std::make_shared<ReplayRecording>();
    ShowCompiler compiler(*show);
    for (const Shared& round : rounds)
        if (!round->tickTimes.empty()) compiler.Add(round);
    if (!show->rounds.empty()) show->meta = ShowMeta(*show);
    return show;
}

ReplayRecording::Shared ReplayRecording::WithRound(const ReplayRecording* show, Shared round) {
    std::vector<Shared> rounds;
    if (show)
        for (const ReplayRound& old : show->rounds) rounds.push_back(old.source);
    const bool replaces = std::erase_if(rounds, [&](const Shared& old) { return old->meta.id == round->meta.id; }) > 0;
    rounds.push_back(std::move(round));
    std::ranges::sort(rounds, {}, [](const Shared& one) { return one->meta.round; });
    const Shared compiled = Compile(rounds);
    if (replaces) compiled->meta.edit = show->meta.edit;
    return compiled;
}

}  // namespace game
