#include "game/replay/director/cutting/shot_list.h"

#include <ranges>

#include "game/replay/director/filming/placement.h"
#include "game/replay/director/filming/shots.h"

namespace game::directing {
namespace {

using Region = ReplayCameraRegion;
using Shot = ReplayShot;

constexpr float kShotMin = 2, kShotJitter = 0.2f;
constexpr float kOnboardIntro = 2, kOpeningShot = 4, kClosingShot = 2.5f, kCrowdCutaway = 2.75f, kCrowdFrame = 8;
constexpr float kLandingCutAir = 3, kLandingCutAt = 0.8f;
constexpr int kRacingMasterEvery = 3;
constexpr float kRivalFillerShare = 0.25f;
constexpr Shot kFillers[] = {Shot::Wide, Shot::Cable};
// in turn: two of one truck, and two of its rival
constexpr Shot kBattleShots[] = {Shot::Wide, Shot::TwoShot, Shot::Wide, Shot::Wide};

// Makes the list of shots. Each new one begins where the list ends.
class ShotList {
public:
    explicit ShotList(Direction& d) : d_(d), set_(d.set), shots_(d.edit.cameraRegions), focus_(d.set.focusTruck) {}

    void Lay() {
        Open();
        for (const Moment& m : d_.picked)
            if (Cursor() < d_.end && (m.time >= Cursor() + 1 || m.kind == MomentKind::Battle)) Show(m);
        Close();
    }

private:
    float Cursor() const { return shots_.empty() ? d_.start : shots_.back().end; }
    const Region* Previous() const { return shots_.empty() ? nullptr : &shots_.back(); }

    void Open() {
        const float closing = kClosingShot + kShotMin;
        if (d_.end - d_.start > kOpeningShot + closing + kCrowdCutaway && d_.LaunchTime() - d_.start >= kOnboardIntro)
            AddShot(Shot::Onboard, d_.start + kOnboardIntro, focus_);
        if (d_.end - Cursor() > kOpeningShot + closing) AddMaster(Cursor() + kOpeningShot, focus_);
    }

    void Show(const Moment& m) {
        Fill(m.time - m.Lead());
        const auto add = [&](Shot shot, float to) { AddShot(shot, to, m.truck, m); };
        const auto leadUp = [&](Shot shot) {
            m.time - Cursor() >= kShotMin || shots_.empty() ? add(shot, m.time) : Extend(m.time);
        };
        switch (m.kind) {
            case MomentKind::Jump:
                if (m.duration >= kLandingCutAir) add(Shot::Air, m.time + kLandingCutAt * m.duration);
                add(m.duration >= kLandingCutAir ? Shot::Landing : Shot::Air, m.End() + kLandingHold);
                return add(Shot::LowLead, m.Tail());
            case MomentKind::Impact: return add(Shot::Impact, m.Tail());
            case MomentKind::Wreck: return add(Shot::Impact, m.time + kWreckImpactHold), add(Shot::Aftermath, m.Tail());
            case MomentKind::Collision: return leadUp(Shot::TwoShot), add(Shot::Impact, m.Tail());
            case MomentKind::Overtake: return leadUp(Shot::Wide), add(Shot::TwoShot, m.Tail());
            case MomentKind::NearMiss: return add(Shot::TwoShot, m.Tail());
            case MomentKind::Battle: return AddBattle(m);
            case MomentKind::Speed:
            case MomentKind::Trick: return add(Shot::Wide, m.Tail());
        }
    }

    void Close() {
        float crowd = d_.end - kCrowdCutaway;
        for (const Moment& m : d_.picked) crowd = std::max(crowd, m.End() + (m.IsJump() ? kLandingHold : 0));
        const bool roomForMaster = crowd - Cursor() >= kClosingShot + kShotMin;
        Fill(roomForMaster ? crowd - kClosingShot : crowd);
        if (roomForMaster) AddMaster(crowd, focus_);
        if (crowd - d_.start >= 6 && d_.end - crowd >= kShotMin) {
            EndAt(crowd, 1);
            AddCrowdShot();
        }
        EndAt(d_.end, 0);
    }

    // Ends the list at this time, and drops shots that would have no more than `shortest` left.
    void EndAt(float time, float shortest) {
        std::erase_if(shots_, [&](const Region& shot) { return shot.start >= time - shortest; });
        shots_.empty() ? AddFiller(time, focus_) : Extend(time);
    }

    void Extend(float to) { shots_.back().end = to; }

    void AddShot(Shot shot, float to, int truck, const Moment& moment = {}) {
        if (Cursor() >= to) return;
        if (Previous() && Previous()->shot == shot)
            shot = shot == Shot::Rival ? Shot::TwoShot : shot == Shot::Landing ? Shot::Impact : Shot::Wide;
        const ShotWish wish{shot, Cursor(), to, truck, moment};
        Add(BestPlacement(set_, Previous(), wish), wish);
    }

    void AddMaster(float to, int truck) {
        const ShotWish wish{Shot::Wide, Cursor(), to, truck};
        const auto master = StationPlacement(set_, Previous(), wish, StationKind::Master);
        Add(master ? master : BestPlacement(set_, Previous(), wish), wish);
    }

    void Add(const std::optional<Placement>& placement, const ShotWish& wish) {
        shots_.push_back(placement ? placement->region : wish.AsChase());
    }

    // When the next cut would come after a shot of ordinary length.
    float NextCut(float seed, float limit) const {
        const float seconds = set_.TvSegment() * (1 + (2 * d_.Roll(seed) - 1) * kShotJitter);
        return ShiftPlayback(d_.edit, Cursor(), seconds, limit);
    }

    void Fill(float to) {
        for (float from = Cursor(); to - from > 0.01f; from = Cursor()) {
            if (to - from < kShotMin) return shots_.empty() ? AddFiller(to, focus_) : Extend(to);
            float cut = std::max(NextCut(from * 3.1f, to), from + kShotMin);
            if (to - cut < kShotMin) cut = to - from <= set_.ShotMax() ? to : (from + to) / 2;
            AddFiller(cut, FillerTruck(cut));
        }
    }

    void AddFiller(float to, int truck) {
        if (set_.racing && ShotsSinceMaster() >= kRacingMasterEvery - 1) return AddMaster(to, truck);
        const int count = std::size(kFillers), first = int(d_.Roll(Cursor()) * count);
        ShotWish wish{Shot::Wide, Cursor(), to, truck, {.time = (Cursor() + to) / 2}};
        std::optional<Placement> best;
        for (int i = 0; i < count; i++) {
            wish.shot = kFillers[(first + i) % count];
            if ((wish.shot == Shot::Cable && set_.arena.wires.empty()) || UsedRecently(wish.shot)) continue;
            auto placement = BestPlacement(set_, Previous(), wish);
            if (placement) placement->score -= 0.05f * i;
            if (placement && (!best || placement->score > best->score)) best = placement;
        }
        Add(best, wish);
    }

    int ShotsSinceMaster() const {
        const auto onMaster = [&](const Region& shot) {
            return shot.shot == Shot::Wide && Distance(shot.anchor, set_.arena.stations.front().position) < 1;
        };
        return int(std::ranges::find_if(shots_ | std::views::reverse, onMaster) - shots_.rbegin());
    }

    bool UsedRecently(Shot shot) const {
        return shot != Shot::Wide &&
               std::ranges::count(shots_ | std::views::reverse | std::views::take(3), shot, &Region::shot);
    }

    // Which truck to show while nothing special happens. After two shots of one truck, another one follows; now and then it
    // is the nearest rival. At the finish, it is always the truck that the show is about.
    int FillerTruck(float to) const {
        if (set_.footage.TruckCount() < 2 || shots_.empty()) return focus_;
        const int last = shots_.back().truck;
        const float from = Cursor();
        if (const auto finish = d_.Finish(); finish && *finish >= from && *finish <= to) return focus_;
        const Moment* best = nullptr;
        if (shots_.size() >= 2 && shots_.end()[-2].truck == last)
            for (const Moment& m : d_.found)
                if (m.truck != last && to > m.time - m.Lead() && from < m.Tail() && m.score > (best ? best->score : 0))
                    best = &m;
        if (best) return best->truck;
        return last == focus_ && d_.Roll(from * 1.7f) < kRivalFillerShare ? set_.footage.Partner(focus_, (from + to) / 2)
                                                                          : focus_;
    }

    void AddBattle(const Moment& battle) {
        const float to = battle.Tail();
        for (int k = int(d_.Roll(battle.time) * 4); to - Cursor() >= kShotMin; k++) {
            const float cut = NextCut(Cursor() * 2.3f, to);
            AddShot(kBattleShots[k % 4], to - cut < kShotMin ? to : cut, k % 4 < 2 ? battle.truck : battle.other, battle);
        }
        Fill(to);
    }

    void AddCrowdShot() {
        std::vector<Vec3> places;
        for (const Station& station : set_.arena.stations)
            if (station.kind == StationKind::LongLens &&
                Dot(station.position - set_.arena.bounds.centre, set_.arena.standSide) > 0.01f)
                places.push_back(station.position);
        if (places.empty()) return;
        Region crowd = NewShot(Shot::Crowd, Cursor(), d_.end, focus_);
        crowd.anchor = places[std::size_t(d_.Roll(crowd.start * 1.3f) * float(places.size()))];
        crowd.frame = kCrowdFrame;
        crowd.side = d_.Roll(crowd.start * 2.1f) < 0.5f ? -1 : 1;
        shots_.push_back(crowd);
    }

    const Direction& d_;
    const FilmSet& set_;
    std::vector<Region>& shots_;
    const int focus_;
};

}  // namespace

void LayShots(Direction& d) { ShotList(d).Lay(); }

}  // namespace game::directing
