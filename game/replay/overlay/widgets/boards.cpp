// Leaderboards: their rows come in one after the other, count up, and then one of them lights up.
#include <numbers>

#include "game/framework/collections/stable_sort.h"
#include "game/framework/util/small_letters.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/overlay/widgets/widgets.h"

using namespace engine;

namespace game::overlays {
namespace {

constexpr int kMaxBoardRows = 10;
constexpr float kRowStagger = 0.09f, kRowInDuration = 0.35f, kRowsAfterWipe = 0.6f, kRowsAfterPop = 0.15f,
                kCountDuration = 0.8f;
constexpr float kReorderDuration = 0.45f, kSpotlightDuration = 1.2f, kSpotlightScale = 0.05f;
constexpr float kTurn = 2 * std::numbers::pi_v<float>;

struct Row {
    Element &root, &slide;
    Label &rank, &value;
    Shown<std::tuple<int, int, bool>> shown = {};
};

class Rows {
public:
    Rows(Element& list, const ReplayOverlay& o)
        : list_(list), from_(o.in == ReplayOverlayAnim::Wipe ? kRowsAfterWipe : kRowsAfterPop) {}

    std::vector<Row> all;

    Row& Add(const std::string& name, const std::string& truck, bool isPlayer) {
        if (!all.empty()) all.back().root.Class("ov-row--last", false);
        Element& row = CloneInto(list_, "ReplayOverlayBoardRow");
        LabelIn(row, "name").Set(name), LabelIn(row, "truck").Set(truck);
        row.Class("no-truck", truck.empty()), row.Class("is-player", isPlayer), row.Class("ov-row--last");
        return all.emplace_back(row, Part(row, {}, "ov-row__slide"), LabelIn(row, "rank"), LabelIn(row, "value"));
    }

    float Counted(int row, float age) const { return CountProgress(age - Due(row) - kRowInDuration / 2); }
    float Landed() const { return Due(std::max(int(all.size()) - 1, 0)) + kRowInDuration + kCountDuration; }

    void Animate(float age, int lit, float litSince) {
        static const doc::Word kLit = "is-lit";
        for (int i = 0; Row & row : all) {
            const float in = Clamp01((age - Due(i)) / kRowInDuration), glow = litSince / kSpotlightDuration;
            const bool isLit = i++ == lit && glow >= 0 && glow < 1;
            row.root.Inline().Opacity(Clamp01(2 * in)), row.root.Class(kLit, isLit);
            Move(row.slide, {(1 - OutCubic(in)) * -120, 0});
            Swell(row.slide, isLit ? 1 + (1 - glow) * std::abs(std::sin(kTurn * glow)) * kSpotlightScale : 1);
        }
    }

private:
    float Due(int row) const { return from_ + kRowStagger * row; }

    Element& list_;
    float from_;
};

void BuildStandings(const ReplayMeta& meta, Entry& entry, Rows rows) {
    std::vector<int> points;
    int lead = 0;
    for (const auto& [place, standing] : BoardPlaces(meta.standings, kMaxBoardRows)) {
        if (standing.isPlayer) lead = int(points.size());
        rows.Add(standing.name, SameName(standing.truck, standing.name) ? "" : standing.truck, standing.isPlayer)
            .rank.Set(std::to_string(place));
        points.push_back(standing.points);
    }
    entry.live = [rows, points, lead](float, float age) mutable {
        for (int i = 0; i < std::ssize(points); i++)
            if (const int value = RoundToInt(double(rows.Counted(i, age)) * points[i]);
                rows.all[i].shown.Changed({value, 0, false}))
                rows.all[i].value.Set(Grouped(value));
        rows.Animate(age, lead, age - rows.Landed());
        return true;
    };
}

// Race places or scores. The rows stay in the order of the trucks, and are only moved to their places.
class LiveBoard {
public:
    LiveBoard(const Broadcast& show, Entry& entry, Rows rows, bool race, float when)
        : show_(show), recording_(show.Recording()), rows_(std::move(rows)), race_(race) {
        for (int truck = 0; truck < show.footage.TruckCount(); truck++)
            if (recording_.InRound(truck, when)) trucks_.push_back(truck);
        const bool duel = race && trucks_.size() == 2;
        for (const int truck : std::span(trucks_).first(std::min<std::size_t>(trucks_.size(), kMaxBoardRows))) {
            const std::string name = duel ? show.BilledName(truck) : show.DriverName(truck), own = show.TruckName(truck);
            if (truck == show.PlayerTruck()) player_ = int(rows_.all.size());
            rows_.Add(name, SameName(name, own) ? "" : own, recording_.trucks[truck].isPlayer);
        }
        entry.root.Class("is-duel", duel);
        if (duel) shield_ = &Part(entry.root, "shield");
    }

    bool operator()(float t, float age) {
        const float pitch = rows_.all.size() >= 2 ? rows_.all[1].root.Layout().y - rows_.all[0].root.Layout().y : 0;
        int lit = player_;
        float litSince = age - rows_.Landed();
        for (int i = 0; i < std::ssize(rows_.all); i++) {
            const int truck = trucks_[i], rank = Rank(truck, t);
            Move(rows_.all[i].root, {0, pitch > 0 ? pitch * (GlidingRank(truck, t) - i) : 0});
            const float finish = FinishTimeOf(truck, t), sinceFinish = show_.Clock(t) - finish;
            const bool finished = race_ && finish > 0 && sinceFinish >= -0.001f;
            if (finished && rank == 0) lit = i, litSince = std::min(litSince, sinceFinish);
            // The count may end with the clock at the finish line.
            const float counted =
                std::min(rows_.Counted(i, age), finished && sinceFinish > 0.001f ? CountProgress(sinceFinish) : 1);
            Write(rows_.all[i], rank,
                  RoundToInt(counted * (race_ ? finished * finish * 100. : recording_.ScoreAt(truck, t))), finished);
        }
        rows_.Animate(age, lit, litSince);
        if (shield_) Bob(*shield_, age);
        return true;
    }

private:
    // In a show of several rounds, the time of the round that is on.
    float FinishTimeOf(int truck, float t) const {
        const ReplayRound* round = recording_.RoundAt(t);
        return round ? round->source->FinishTimeOf(int(std::ranges::find(round->trucks, truck) - round->trucks.begin()))
                     : recording_.FinishTimeOf(truck);
    }

    // The truck's place, where 0 leads. Trucks without a place come last.
    int Rank(int truck, float t) const {
        const auto key = [&](int which) {
            const int place = recording_.PositionAt(which, t);
            return std::pair(!race_ ? -int64_t(recording_.ScoreAt(which, t)) : place >= 1 ? place : 1000, which);
        };
        return int(std::ranges::count_if(trucks_, [&, own = key(truck)](int other) { return key(other) < own; }));
    }

    float GlidingRank(int truck, float t) const {
        const int now = Rank(truck, t);
        for (int k = 1; k <= 6 && t >= k * kReorderDuration / 6; k++)
            if (const int earlier = Rank(truck, t - k * kReorderDuration / 6); earlier != now)
                return Lerp(float(earlier), float(now), OutCubic((k - 0.5f) / 6));
        return float(now);
    }

    void Write(Row& row, int rank, int value, bool finished) const {
        if (!row.shown.Changed({value, rank, finished})) return;
        row.rank.Set(std::to_string(rank + 1));
        row.value.Set(!race_ ? Grouped(value) : finished ? ClockText(float(value) / 100) : "");
        row.root.Class("is-finished", finished), row.root.Class("is-winner", finished && rank == 0);
    }

    static void Bob(Element& shield, float age) {
        constexpr float kPeriod = 2.4f, kHeight = 5, kScale = 0.03f;
        Move(shield, {0, -kHeight * std::sin(kTurn * age / kPeriod)});
        Swell(shield, 1 + kScale * std::sin(kTurn * age / kPeriod / 2));
    }

    const Broadcast& show_;
    const ReplayRecording& recording_;
    Rows rows_;
    bool race_;
    std::vector<int> trucks_;
    int player_ = 0;  // the index of the player's row
    Element* shield_ = nullptr;
};

std::string SubtitleOf(std::string_view type) {
    if (type == "Standings") return Loc("replay_overlay_points_standings", "POINTS STANDINGS");
    return type == "Race" ? Loc("replay_overlay_live_positions", "LIVE POSITIONS")
                          : Loc("replay_overlay_live_scores", "LIVE SCORES");
}

}  // namespace

std::vector<Placed> BoardPlaces(std::vector<ReplayStanding> standings, int rows) {
    StableSort(standings, std::greater(), &ReplayStanding::points);
    std::vector<Placed> shown;
    for (int place = 1; const ReplayStanding& standing : standings) {
        if (place <= rows) shown.push_back({place, standing});
        else if (standing.isPlayer && rows > 0) shown.back() = {place, standing};
        place++;
    }
    return shown;
}

void BuildBoard(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    const ReplayMeta& meta = show.Recording().meta;
    const std::string_view type = Resolve(o.stat, {}, BoardTypes);
    entry.root.Class("overlay--board-" + InSmallLetters(type));
    Element& root = entry.CloneWidget("ReplayOverlayBoard");
    Label& title = *entry.labels.emplace_back(&LabelIn(root, "title"));
    title.Set(Or(o.text, Or(meta.edit.branding.seriesName, Or(meta.seriesName, VenueName(meta)))));
    root.Class("no-title", title.Get().empty());
    LabelIn(root, "subtitle").Set(Or(o.subtext, SubtitleOf(type)));
    const Rows rows(Part(root, "rows"), o);
    if (type == "Standings") BuildStandings(meta, entry, rows);
    else entry.live = LiveBoard(show, entry, rows, type == "Race", o.start);
}

}  // namespace game::overlays
