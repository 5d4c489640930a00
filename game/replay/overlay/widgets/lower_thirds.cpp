// Who drives, and where: cards, titles and banners.
#include <fmt/format.h>

#include <numbers>

#include "game/framework/util/small_letters.h"
#include "game/framework/util/trim.h"
#include "game/replay/overlay/widgets/widgets.h"

using namespace engine;

namespace game::overlays {
namespace {

std::string NowDriving() { return Loc("replay_overlay_now_driving", "NOW DRIVING"); }

// Shows the truck under the driver's name, unless it would only repeat that.
void ShowTruck(const Broadcast& show, Element& root, Label& label, int truck) {
    label.Set(SameName(show.TruckName(truck), show.BilledName(truck)) ? "" : show.TruckName(truck));
    root.Class("no-truck", label.Get().empty());
}

Label& FillVenue(const ReplayMeta& meta, Element& venue, const ReplayOverlay& o) {
    const std::string by = meta.levelAuthor.empty()
                               ? ""
                               : Language::GetTranslation(LanguageKey("replay_overlay_by", "BY {0}").With(meta.levelAuthor));
    LabelIn(venue, "kicker").Set(Or(o.text, Loc("replay_overlay_welcome", "WELCOME TO")));
    LabelIn(venue, "author").Set(Or(o.subtext, by));
    venue.Class("no-author", Or(o.subtext, by).empty());
    Label& name = LabelIn(venue, "name");
    name.Set(VenueName(meta));
    return name;
}

void BuildDriver(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    constexpr float kSwapDuration = 0.4f, kSwapSlide = -60;
    Element &root = entry.CloneWidget("ReplayOverlayDriver"), &block = Part(root, "block");
    Label &name = LabelIn(root, "name"), &truckName = LabelIn(root, "truck");
    LabelIn(root, "kicker").Set(Or(o.text, NowDriving()));
    entry.labels = {&name};
    entry.live = [&, wanted = o.truck, shown = -1, swappedAt = std::optional<float>()](float t, float) mutable {
        if (const int truck = show.TruckFor(wanted); truck != shown) {
            if (std::exchange(shown, truck) >= 0) swappedAt = t;
            name.Set(show.BilledName(truck)), ShowTruck(show, root, truckName, truck);
        }
        if (swappedAt && t < *swappedAt) swappedAt.reset();
        SlideIn(block, swappedAt ? show.Edit().PlaybackTime(*swappedAt, t) / kSwapDuration : 1, kSwapSlide);
        return true;
    };
}

void BuildLevel(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    const ReplayMeta& meta = show.Recording().meta;
    Label& name = FillVenue(meta, entry.CloneWidget("ReplayOverlayLevel"), o);
    if (name.Get().empty()) name.Set(meta.levelName);  // a single event has no better one
    entry.labels = {&name};
    entry.live = [hasName = !name.Get().empty()](float, float) { return hasName; };
}

void BuildOpen(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    constexpr float kSlideDuration = 0.35f, kStagger = 0.15f, kSlide = 120;
    Element &root = entry.CloneWidget("ReplayOverlayOpen"), &venue = Part(root, "venue"), &driver = Part(root, "driver");
    Label &first = LabelIn(root, "driver-first"), &last = LabelIn(root, "driver-name"),
          &truckName = LabelIn(root, "driver-truck");
    entry.labels = {&FillVenue(show.Recording().meta, Part(venue, {}, "ov-venue"), o), &first, &last};
    root.Class("no-venue", VenueName(show.Recording().meta).empty());
    LabelIn(root, "driver-kicker").Set(NowDriving());
    entry.live = [&, wanted = o.truck, shown = Shown<int>()](float, float age) mutable {
        if (const int truck = show.TruckFor(wanted); shown.Changed(truck)) {
            const std::string billed(Trim(show.BilledName(truck)));
            const std::size_t space =
                // the name of a truck is not split: only drivers have surnames
                SameName(billed, show.TruckName(truck)) ? billed.npos : billed.rfind(' ');
            first.Set(space == billed.npos ? "" : billed.substr(0, space)), last.Set(billed.substr(space + 1));
            root.Class("no-first", space == billed.npos), ShowTruck(show, root, truckName, truck);
        }
        SlideIn(venue, age / kSlideDuration, -kSlide), SlideIn(driver, (age - kStagger) / kSlideDuration, kSlide);
        return true;
    };
}

void BuildScorebug(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    Element& root = entry.CloneWidget("ReplayOverlayScorebug");
    Label &clock = LabelIn(root, "clock"), &stat = LabelIn(root, "stat"), &caption = LabelIn(root, "stat-caption"),
          &driver = LabelIn(root, "driver");
    entry.live = [&, wanted = o.truck, time = Shown<int>(), whose = Shown<int>(), value = Shown<std::pair<int, int>>()](
                     float t, float) mutable {
        if (const int tenths = TruncateToInt(std::max(show.Clock(t), 0.f) * 10); time.Changed(tenths))
            clock.Set(tenths < 0 ? "--:--" : TenthsText(tenths));
        const int truck = show.TruckFor(wanted), place = show.Recording().PositionAt(truck, t),
                  score = show.Recording().ScoreAt(truck, t);
        if (whose.Changed(truck)) driver.Set(show.DriverName(truck));
        if (value.Changed({place, score})) {
            stat.Set(place >= 1 ? fmt::format("P{}/{}", place, show.TrucksAt(t)) : Grouped(score));
            caption.Set(place >= 1 ? Loc("replay_overlay_position", "POSITION") : Loc("replay_overlay_score", "SCORE"));
        }
        return true;
    };
}

void BuildTicker(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    constexpr float kTickerSpeed = 160;
    Element &root = entry.CloneWidget("ReplayOverlayTicker"), &lane = Part(root, "lane");
    Label& text = LabelIn(root, "text");
    text.Set(Or(o.text, show.Edit().branding.ticker));
    LabelIn(root, "tag").Set(Or(o.subtext, Loc("replay_overlay_live", "LIVE")));
    root.Class("no-text", text.Get().empty());
    entry.labels = {&text};
    entry.live = [&](float, float age) {
        if (const float room = lane.Layout().width, way = room + text.Layout().width; room > 0 && way > 0)
            Move(text, {room - std::fmod(age * kTickerSpeed, way), 0});
        return true;
    };
}

void BuildHandle(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    constexpr float kRingEvery = 2.5f, kRingFor = 0.6f, kRingDegrees = 18;
    Element &root = entry.CloneWidget("ReplayOverlayHandle"), &bell = Part(root, "bell");
    std::string own = "@" + show.Recording().meta.playerName;
    std::erase(own, ' ');
    entry.labels.emplace_back(&LabelIn(root, "handle"))->Set(Or(o.text, Or(show.Edit().branding.handle, own)));
    LabelIn(root, "tag").Set(Or(o.subtext, Loc("replay_overlay_subscribe", "SUBSCRIBE")));
    entry.live = [&](float, float age) {
        const float since = std::fmod(age, kRingEvery);
        bell.Inline().Rotate(Clamp01(1 - since / kRingFor) * kRingDegrees * std::sin(8 * std::numbers::pi_v<float> * since));
        return true;
    };
}

constexpr struct {
    std::string_view channel;
    void (*build)(const Broadcast&, Entry&, const ReplayOverlay&);
} kWidgets[] = {{"Driver", BuildDriver}, {"Level", BuildLevel},   {"Open", BuildOpen},       {"Scorebug", BuildScorebug},
                {"Ticker", BuildTicker}, {"Handle", BuildHandle}, {"Minimap", BuildMinimap}, {"Telemetry", BuildTelemetry}};

}  // namespace

void BuildLive(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    entry.root.Class("overlay--live-" + InSmallLetters(o.stat));
    for (const auto& [channel, build] : kWidgets)
        if (channel == o.stat) return build(show, entry, o);
    BuildChip(show, entry, o);
}

}  // namespace game::overlays
