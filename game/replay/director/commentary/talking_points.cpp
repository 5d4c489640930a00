#include "game/replay/director/commentary/talking_points.h"

#include <algorithm>
#include <set>

#include "game/driving/failures/truck_failure.h"
#include "game/framework/collections/stable_sort.h"

namespace game::directing {
namespace {

constexpr std::size_t kMaxHighlights = 3;
constexpr float kHighlightSpacing = 10, kHighlightShare = 0.7f;

class Candidates {
public:
    explicit Candidates(const Direction& d)
        : d_(d), footage_(d.set.footage), focus_(d.set.focusTruck), top_(d.climax ? d.climax->score : 0) {
        AddMoments();
        ScriptMode(d.Meta()) == "drag" ? AddLaunchHighlight() : AddComboHighlights();
        AddLeadHighlights();
        AddFailureHighlights();
        AddPhotoFinish();
    }

    std::vector<Highlight> all;

private:
    Highlight Own(float t, float share, std::string_view tag, int rank = 2) const {
        return {t, t, share * top_, {tag}, focus_, rank};
    }

    void AddMoments() {
        for (const Moment& m : d_.picked) {
            if (m.truck != focus_ && m.other != focus_ && m.kind != MomentKind::Wreck) continue;
            Tagged tagged = HighlightTags(footage_, m);
            const int rank = &m == d_.climax ? 3 : tagged.big ? 2 : m.score >= kHighlightShare * top_ ? 1 : 0;
            if (rank && !tagged.tags.empty())
                all.push_back({m.time, std::max(m.time, m.apexTime), m.score, std::move(tagged.tags), m.truck, rank});
        }
    }

    std::optional<float> LaunchTime(int truck) const {
        for (float t = d_.start; t <= d_.end; t += 0.1f)
            if (Length(footage_.Velocity(truck, t)) > kMoveSpeed) return t;
        return {};
    }

    void AddLaunchHighlight() {
        constexpr float kLaunchMargin = 0.15f;
        const auto own = LaunchTime(focus_), other = LaunchTime(focus_ == 0 ? 1 : 0);
        if (own && other && *other - *own >= kLaunchMargin) all.push_back(Own(*own, 1, "big:launch"));
    }

    // Adds the best combo that was banked, and the best one that was lost.
    void AddComboHighlights() {
        constexpr int kComboTricks = 3, kBigComboTricks = 5;
        struct Best {
            std::string_view tag;
            int worth = 0;
            std::optional<Highlight> highlight = {};
        } banked{"big:combo"}, dropped{"big:combo_dropped"};
        int tricks = 0;
        for (const ReplayEvent& event : d_.Recording().events) {
            if (event.target != focus_) continue;
            if (event.type == ReplayEventType::Trick && !event.text.empty()) tricks++;
            if (event.type == ReplayEventType::Respawn) tricks = 0;
            if (event.type != ReplayEventType::Combo || event.b <= 0) continue;
            if (event.a != ReplayComboStep::Cashed && event.a != ReplayComboStep::Dropped) continue;
            Best& best = event.a == ReplayComboStep::Cashed ? banked : dropped;
            if (const float t = footage_.TimeOfTick(event.tick);
                d_.Holds(t) && tricks >= kComboTricks && event.b > best.worth)
                best.worth = event.b, best.highlight = Own(t, kHighlightShare, best.tag, tricks >= kBigComboTricks ? 2 : 1);
            tricks = 0;
        }
        for (const Best& best : {banked, dropped})
            if (best.highlight) all.push_back(*best.highlight);
    }

    void AddLeadHighlights() {
        if (footage_.TruckCount() < 2 || d_.Recording().PositionAt(focus_, d_.end) < 1) return;
        int before = 0;
        float last = -engine::kInfinity;
        for (float t = d_.start; t <= d_.end; t += 0.25f) {
            const int place = d_.Recording().PositionAt(focus_, t);
            if (place == 1 && before > 1 && t - last >= 3) all.push_back(Own(last = t, kHighlightShare, "big:lead"));
            if (place) before = place;
        }
    }

    void AddFailureHighlights() {
        std::set<std::pair<std::string_view, bool>> told;
        for (const ReplayEvent& event : d_.Recording().events) {
            const bool lostWheel = event.type == ReplayEventType::WheelRemoved;
            const float t = footage_.TimeOfTick(event.tick);
            if ((!lostWheel && event.type != ReplayEventType::Failure) || event.target != focus_ || !d_.Holds(t)) continue;
            using Id = TruckFailureId;
            const Id id = lostWheel ? Id::Wheel : Id(event.a);
            if (!lostWheel && id == Id::Wheel && event.b < 1) continue;
            const bool big =
                id == Id::Wheel || id == Id::Engine || id == Id::Driveshaft || id == Id::TireOff || id == Id::AxleOff;
            const std::string_view tag =
                id == Id::Engine || id == Id::OilLeak || id == Id::BrakeFade ? "big:engine" : "big:breakdown";
            if (told.emplace(tag, big).second) all.push_back(Own(t, big ? kHighlightShare : 0, tag, big ? 2 : 1));
        }
    }

    void AddPhotoFinish() {
        constexpr float kPhotoLead = 2, kPhotoFinishGap = 0.1f;
        const auto finish = d_.Finish();
        if (!finish || d_.Meta().dnf) return;
        for (int truck = 0; truck < footage_.TruckCount(); truck++) {
            const float other = d_.Recording().FinishTimeOf(truck);
            if (truck != focus_ && other > 0 && std::abs(other - d_.Recording().FinishTimeOf(focus_)) < kPhotoFinishGap)
                return all.push_back({std::max(*finish - kPhotoLead, d_.start), *finish, top_, {"big:photo"}, focus_, 2});
        }
    }

    const Direction& d_;
    const Footage& footage_;
    const int focus_;
    const float top_;  // the score of the best moment
};

}  // namespace

std::vector<Highlight> Highlights(const Direction& d) {
    std::vector<Highlight> candidates = Candidates(d).all, kept;
    StableSort(candidates, std::greater(), [](const Highlight& h) { return std::pair(h.rank, h.score); });
    for (const Highlight& h : candidates) {
        const auto clashes = [&](const Highlight& other) {
            return std::abs(other.time - h.time) < kHighlightSpacing || other.tags[0] == h.tags[0];
        };
        if (kept.size() < kMaxHighlights && std::ranges::none_of(kept, clashes)) kept.push_back(h);
    }
    std::ranges::sort(kept, {}, &Highlight::time);
    return kept;
}

}  // namespace game::directing
