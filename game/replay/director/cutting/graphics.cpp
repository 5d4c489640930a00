#include "game/replay/director/cutting/graphics.h"

#include <algorithm>

#include "game/framework/collections/stable_sort.h"
#include "game/replay/director/filming/framing_checks.h"
#include "game/replay/director/filming/operator_state.h"
#include "game/replay/overlay/vocabulary.h"

namespace game::directing {
namespace {

using Kind = ReplayOverlayKind;

constexpr Vec2 kCentre{0.5f, 0.5f}, kLowerThirdPosition{0.27f, 0.835f}, kBadgePosition{0.13f, 0.065f};
constexpr Vec2 kScorebugPosition{0.2f, 0.08f}, kPipPosition{0.8f, 0.74f}, kLeftPipPosition{0.2f, 0.74f};
// placed so that it doesn't hide the trucks, which cross the line in the middle of the picture while it is shown
constexpr Vec2 kRaceBoardPosition{0.5f, 0.85f};

// Seconds of playback.
constexpr float kOpenDelay = 0.9f, kOpenHold = 3, kOpenLaunchLead = 0.6f, kMinGraphic = 1;
constexpr float kLowerThirdDelay = 0.6f, kLowerThirdHold = 3, kDriverCardHold = 2.5f, kDriverCardSpacing = 8;
constexpr float kBadgeDelay = 0.2f, kBadgeHold = 2, kShortestScorebug = 2;
constexpr float kRaceBoardHold = 4, kStandingsHold = 5, kScoreHold = 2.5f;

ReplayOverlay Showing(std::string stat, ReplayOverlay overlay) {
    overlay.stat = std::move(stat);
    return overlay;
}

class Graphics {
public:
    explicit Graphics(Direction& d) : d_(d), edit_(d.edit), focus_(d.set.focusTruck) {}

    void Add() {
        AddOpening();
        AddEnding();
        AddDriverCards();
        AddBadges();
        AddScorebugs();
    }

private:
    void AddBranded(ReplayOverlay overlay) {
        if (!d_.Meta().leagueLogoUrl.empty()) overlay.logo = "league";
        if (overlay.end > overlay.start) edit_.overlays.push_back(std::move(overlay));
    }

    // Adds a title while the trucks are waiting. If they don't wait, only the driver's name is shown.
    void AddOpening() {
        const float from = d_.After(d_.start, kOpenDelay);
        const float to = std::min(d_.After(from, kOpenHold), d_.Before(d_.LaunchTime(), kOpenLaunchLead));
        if (to > from && edit_.PlaybackTime(from, to) >= kMinGraphic) {
            ReplayOverlay title = Showing("Open", NewOverlay(Kind::Live, "", from, to, kCentre, 5));
            title.truck = focus_, title.in = ReplayOverlayAnim::None;
            AddBranded(title);
            openingEnd_ = scorebugFrom_ = lastCard_ = to;
        } else {
            openingEnd_ = d_.After(d_.start, kDriverCardHold), scorebugFrom_ = d_.start;
            lastCard_ = d_.After(d_.start, kLowerThirdDelay);
            AddBranded(DriverCard(lastCard_, d_.After(lastCard_, kLowerThirdHold), -1));
        }
    }

    void AddEnding() {
        const ReplayMeta& meta = d_.Meta();
        const bool standings = !meta.standings.empty(), score = !standings && (meta.placement > 0 || meta.score >= 1);
        const bool raced = d_.Recording().PositionAt(focus_, d_.end) > 0;
        const float last = d_.Before(d_.end, standings ? kStandingsHold : score ? kScoreHold : 0);
        endingFrom_ = raced ? d_.Before(last, kRaceBoardHold) : last;
        if (endingFrom_ <= openingEnd_) return void(endingFrom_ = d_.end);
        if (raced) {
            AddInsets();
            AddBranded(Showing("Race", NewOverlay(Kind::Board, "", endingFrom_, last, kRaceBoardPosition, 3)));
        }
        if (standings) AddBranded(Showing("Standings", NewOverlay(Kind::Board, "", last, d_.end, kCentre, 3)));
        if (score)
            edit_.overlays.push_back(Showing(meta.placement > 0 ? "Placement" : "Score",
                                             NewOverlay(Kind::Stat, "score", last, d_.end, kLowerThirdPosition, 2)));
    }

    void AddDriverCards() {
        const auto& shots = edit_.cameraRegions;
        for (std::size_t i = 1; i < shots.size(); i++) {
            const float cut = shots[i].start;
            if (shots[i].truck == shots[i - 1].truck || cut >= endingFrom_) continue;
            if (cut < lastCard_ || edit_.PlaybackTime(lastCard_, cut) < kDriverCardSpacing) continue;
            AddBranded(DriverCard(cut, ShiftPlayback(edit_, cut, kDriverCardHold, endingFrom_), shots[i].truck));
            lastCard_ = cut;
        }
    }

    // Adds a badge for each record of the run, when it was set.
    void AddBadges() {
        constexpr float kComboWindow = 5, kHighJump = 2;  // seconds, metres
        int busiest = 2;                                  // a combo has at least three moments
        const Moment *jump = nullptr, *hit = nullptr, *combo = nullptr;
        for (const Moment& m : d_.picked) {
            if (m.truck != focus_) continue;
            if (m.IsJump() && (!jump || m.height > jump->height)) jump = &m;
            if (m.IsHit() && (!hit || m.score > hit->score)) hit = &m;
            const int recent = int(std::ranges::count_if(d_.picked, [&](const Moment& other) {
                return other.truck == focus_ && other.time > m.time - kComboWindow && other.time <= m.time;
            }));
            if (recent > busiest) busiest = recent, combo = &m;
        }
        if (jump && d_.Meta().highestJump >= kHighJump) AddBadge("HighestJump", jump->End());
        if (hit && d_.Meta().biggestDamage > 0) AddBadge("BiggestDamage", hit->time);
        if (combo && d_.Meta().bestCombo > 1) AddBadge("BestCombo", combo->time);
    }

    void AddBadge(std::string stat, float time) {
        const float from = d_.After(time, kBadgeDelay), to = d_.After(from, kBadgeHold);
        const auto overlaps = [&](const Span& other) { return other.second > from && other.first < to; };
        if (to <= from || from < openingEnd_ || to > endingFrom_ || std::ranges::any_of(badges_, overlaps)) return;
        badges_.emplace_back(from, to);
        edit_.overlays.push_back(
            Showing(std::move(stat), NewOverlay(Kind::Stat, "stat_badge", from, to, kBadgePosition, 1)));
    }

    // The score shares its corner with the badges, and gives way to them.
    void AddScorebugs() {
        bool countdown = false;
        if (std::isnan(d_.Recording().ClockAt(d_.start, countdown)) && d_.Recording().ScoreAt(focus_, d_.end) < 1) return;
        std::ranges::sort(badges_);
        badges_.emplace_back(d_.end, d_.end);
        float from = scorebugFrom_;
        for (const auto& [to, next] : badges_) {
            if (to > from && edit_.PlaybackTime(from, to) >= kShortestScorebug)
                edit_.overlays.push_back(Showing("Scorebug", NewOverlay(Kind::Live, "", from, to, kScorebugPosition, 0)));
            from = next;
        }
    }

    // Adds small pictures of a rival that is close while the cameras stay on one truck.
    void AddInsets() {
        constexpr float kPipMinRun = 3;
        constexpr int kPipMax = 3;
        const auto& shots = edit_.cameraRegions;
        int insets = 0;
        for (auto first = shots.begin(); first != shots.end() && insets < kPipMax;) {
            const auto next = std::find_if(first, shots.end(), [&](const auto& shot) { return shot.truck != first->truck; });
            const float from = std::max(first->start, openingEnd_), to = std::min(next[-1].end, endingFrom_);
            if (to > from && edit_.PlaybackTime(from, to) >= kPipMinRun) insets += AddInset(first->truck, from, to);
            first = next;
        }
    }

    bool AddInset(int truck, float from, float to) {
        constexpr float kPipSettle = 1, kPipStep = 0.5f, kPipHold = 3.5f, kPipSpacing = 8, kPipRivalDistance = 30;
        const Footage& footage = d_.set.footage;
        for (float t = ShiftPlayback(edit_, from, kPipSettle, to); t < to; t += kPipStep) {
            const int rival = footage.Partner(truck, t);
            if (rival == truck || (lastInset_ && edit_.PlaybackTime(*lastInset_, t) < kPipSpacing)) continue;
            if (Distance(footage.Position(truck, t), footage.Position(rival, t)) > kPipRivalDistance) continue;
            ReplayOverlay inset =
                NewOverlay(Kind::Camera, "chase", t, ShiftPlayback(edit_, t, kPipHold, to), kPipPosition, 1);
            inset.truck = rival, inset.scale = overlays::InsetScale;
            edit_.overlays.push_back(inset);
            lastInset_ = t;
            return true;
        }
        return false;
    }

    using Span = std::pair<float, float>;

    const Direction& d_;
    ReplayEdit& edit_;
    const int focus_;
    float openingEnd_ = 0, scorebugFrom_ = 0, lastCard_ = 0, endingFrom_ = 0;
    std::optional<float> lastInset_;
    std::vector<Span> badges_;
};

bool TruckIsLowRight(const Direction& d, float from, float to) {
    OperatorState camera;
    for (float t = from; t < to; t += 0.25f)
        if (const ReplayCameraRegion* shot = d.edit.RegionAt(t)) {
            const View view = camera.Operate(d.set, t, {shot->mode, shot->truck, shot});
            const TruckFraming truck = MeasureFraming(d.set, shot->truck, t, view);
            if (truck.centre.x > 0.6f && truck.centre.y - truck.height / 2 < 0.42f) return true;
        }
    return false;
}

bool InBottomBand(const ReplayOverlay& overlay) {
    return overlay.automatic && (overlay.stat == "Driver" || overlay.templateName == "score");
}

}  // namespace

ReplayOverlay NewOverlay(Kind kind, std::string layout, float start, float end, Vec2 position, int layer) {
    return {.start = start,
            .end = end,
            .kind = kind,
            .templateName = std::move(layout),
            .position = position,
            .in = ReplayOverlayAnim::Wipe,
            .out = ReplayOverlayAnim::Wipe,
            .layer = layer,
            .automatic = true};
}

ReplayOverlay DriverCard(float start, float end, int truck) {
    ReplayOverlay card = Showing("Driver", NewOverlay(Kind::Live, "", start, end, kLowerThirdPosition, 1));
    card.truck = truck;
    return card;
}

bool IsEndGraphic(const ReplayOverlay& overlay) {
    return (overlay.kind == Kind::Board && overlay.stat == "Standings") || overlay.templateName == "score";
}

void AddOverlays(Direction& d) { Graphics(d).Add(); }

void MoveInsetsOffTheTruck(Direction& d) {
    for (ReplayOverlay& inset : d.edit.overlays) {
        if (!inset.automatic || inset.kind != Kind::Camera) continue;
        const auto isThere = [&](const ReplayOverlay& card) {
            return InBottomBand(card) && card.start < inset.end && card.end > inset.start;
        };
        if (std::ranges::none_of(d.edit.overlays, isThere) && TruckIsLowRight(d, inset.start, inset.end))
            inset.position = kLeftPipPosition;
    }
}

void ShareBottomBand(ReplayEdit& edit) {
    std::vector<ReplayOverlay*> band;
    for (ReplayOverlay& overlay : edit.overlays)
        if (InBottomBand(overlay)) band.push_back(&overlay);
    StableSort(band, {}, &ReplayOverlay::start);
    for (std::size_t i = 1; i < band.size(); i++) {
        ReplayOverlay& earlier = *band[i - 1];
        if (earlier.end > band[i]->start)
            earlier.end = edit.PlaybackTime(earlier.start, band[i]->start) < kMinGraphic ? earlier.start : band[i]->start;
    }
    std::erase_if(edit.overlays,
                  [](const ReplayOverlay& overlay) { return InBottomBand(overlay) && overlay.end <= overlay.start; });
}

}  // namespace game::directing
