// Small graphics that show one value of one truck.
#include <fmt/format.h>

#include "game/data/store/game_units.h"
#include "game/replay/overlay/widgets/air_readout.h"
#include "game/replay/overlay/widgets/widgets.h"

using namespace engine;

namespace game::overlays {
namespace {

// Each channel's function is called in every frame, and says whether the chip shows.
class Chip {
public:
    Chip(const Broadcast& show, Element& root, int index, int truck)
        : show_(show),
          recording_(show.Recording()),
          root_(root),
          value_(LabelIn(root, "value")),
          sub_(LabelIn(root, "sub")),
          index_(index),
          wanted_(truck) {}

    bool Timer(float t, float) {
        const float clock = show_.Clock(t);
        if (const int tenths = TruncateToInt(std::max(clock, 0.f) * 10); tenths >= 0 && Changed(tenths))
            value_.Set(TenthsText(tenths));
        return !std::isnan(clock);
    }

    bool Score(float t, float) {
        if (const int score = recording_.ScoreAt(Followed(), t); Changed(score)) value_.Set(Grouped(score));
        return true;
    }

    // The number swells with each change. When that was is looked up in the recording, so it looks the same after a seek.
    bool Combo(float t, float) {
        constexpr float kPulse = 0.3f, kSwell = 0.45f;
        const int combo = recording_.ComboAt(Followed(), t);
        if (combo <= 1) return false;
        if (Changed(combo)) value_.Set(fmt::format("x{}", combo));
        int eighths = 1;
        while (eighths <= 8 && t >= eighths * kPulse / 8 &&
               recording_.ComboAt(Followed(), t - eighths * kPulse / 8) == combo)
            eighths++;
        Swell(value_, 1 + kSwell * (1 - OutCubic(Clamp01((eighths - 0.5f) / 8))));
        return true;
    }

    bool Speed(float t, float) {
        const bool metric = GameUnits::IsMetric();
        const int speed = RoundToInt(std::abs(recording_.SpeedAt(Followed(), t)) * (metric ? 3.6f : 2.23694f));
        if (Changed(speed, metric)) value_.Set(std::to_string(speed)), sub_.Set(metric ? "KM/H" : "MPH");
        return true;
    }

    bool Damage(float t, float) {
        const int percent = RoundToInt(Clamp01(recording_.DamageAt(Followed(), t)) * 100);
        if (!Changed(percent)) return true;
        value_.Set(fmt::format("{}%", percent));
        Part(root_, "fill").Inline().Width(doc::Percent(float(percent)));
        root_.Class("is-critical", percent >= 75);
        return true;
    }

    bool Position(float t, float) {
        const int place = recording_.PositionAt(Followed(), t), of = show_.TrucksAt(t);
        if (Changed(place, of)) value_.Set(fmt::format("P{}", place)), sub_.Set(fmt::format("/{}", of));
        return place > 0;
    }

    bool Truck(float, float) {
        if (Changed(Followed())) value_.Set(show_.TruckName(Followed())), sub_.Set(show_.BilledName(Followed()));
        return true;
    }

    bool Air(float t, float) {
        const auto heights = air_.At(show_.footage, Followed(), t);
        if (!heights) return false;
        const bool metric = GameUnits::IsMetric();
        const auto steps = [&](float metres) { return RoundToInt(metres * (metric ? 10 : 3.28084f)); };
        const auto text = [&](int n) { return metric ? fmt::format("{}.{} M", n / 10, n % 10) : fmt::format("{} FT", n); };
        if (const int now = steps(heights->now), peak = steps(heights->peak); Changed(now, peak))
            value_.Set(text(now)), sub_.Set(Loc("replay_overlay_peak", "PEAK") + " " + text(peak));
        return true;
    }

    bool Replay(float t, float) {
        if (Changed(0)) value_.Set(Loc("replay_overlay_replay", "REPLAY"));
        return show_.Edit().SpeedAt(t) < 1;
    }

    // Shows 3, 2, 1 and GO for a quarter of the overlay's time each.
    bool Countdown(float, float age) {
        const ReplayOverlay& o = show_.Edit().overlays[index_];
        const float quarters = Clamp01(age / std::max(show_.Edit().PlaybackTime(o.start, o.end), 0.01f)) * 4;
        const int step = std::min(int(quarters), 3);
        const bool go = step == 3;
        if (Changed(step))
            value_.Set(go ? Loc("replay_overlay_go", "GO!") : std::to_string(3 - step)), root_.Class("is-go", go);
        Swell(value_, Lerp(1.8f, 1, OutBack(Clamp01((quarters - step) * 3))));
        value_.Inline().Opacity(go ? 1 : Clamp01((step + 1 - quarters) * 2.5f));
        return true;
    }

private:
    int Followed() const { return show_.TruckFor(wanted_); }
    bool Changed(int a, int b = 0) { return shown_.Changed({a, b}); }

    const Broadcast& show_;
    const ReplayRecording& recording_;
    Element& root_;
    Label &value_, &sub_;
    int index_, wanted_;
    Shown<std::pair<int, int>> shown_;
    AirReadout air_;
};

constexpr struct {
    std::string_view name;
    bool (Chip::*live)(float, float);
    const char *key = nullptr, *english = nullptr;  // the text of its caption
} kChannels[] = {
    {"Timer", &Chip::Timer, "replay_overlay_time", "TIME"},
    {"Score", &Chip::Score, "replay_overlay_score", "SCORE"},
    {"Combo", &Chip::Combo, "replay_overlay_combo_live", "COMBO"},
    {"Speed", &Chip::Speed, "replay_overlay_speed", "SPEED"},
    {"Damage", &Chip::Damage, "replay_overlay_damage", "DAMAGE"},
    {"Position", &Chip::Position, "replay_overlay_position", "POSITION"},
    {"Truck", &Chip::Truck, "replay_overlay_truck", "TRUCK"},
    {"Air", &Chip::Air, "replay_overlay_air", "AIR"},
    {"Replay", &Chip::Replay},
    {"Countdown", &Chip::Countdown},
};

}  // namespace

void BuildChip(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    Element& root = entry.CloneWidget("ReplayOverlayChip");
    entry.labels.emplace_back(&LabelIn(root, "value"))->Set(o.stat);
    for (const auto& channel : kChannels) {
        if (channel.name != o.stat) continue;
        if (channel.key) LabelIn(root, "caption").Set(Loc(channel.key, channel.english)), root.Class("is-captioned");
        entry.live = std::bind_front(channel.live, Chip(show, root, entry.index, o.truck));
    }
}

}  // namespace game::overlays
