#include "game/replay/director/cutting/rounds.h"

#include "game/framework/localization/language.h"
#include "game/replay/director/cutting/graphics.h"

namespace game::directing {
namespace {

constexpr float kRoundDip = 0.8f, kRoundCardDelay = 0.3f, kRoundCardHold = 3;

int ShowNumber(const ReplayRound& round, int truck) {
    return truck >= 0 && truck < std::ssize(round.Trucks) ? round.Trucks[truck] : truck;
}

// From the round's times and truck numbers to the show's, for any item of an edit.
template <class Item> void MoveInto(std::vector<Item>& show, std::vector<Item>& part, const ReplayRound& round) {
    for (Item& item : part) {
        if constexpr (requires { item.Start; }) item.Start += round.Offset, item.End += round.Offset;
        if constexpr (requires { item.Time; }) item.Time += round.Offset;
        if constexpr (requires { item.Truck; }) item.Truck = ShowNumber(round, item.Truck);
        if constexpr (requires { item.LookAtTruck; }) item.LookAtTruck = ShowNumber(round, item.LookAtTruck);
        if constexpr (std::same_as<Item, ReplayRepeat>)
            for (float* time : {&item.From, &item.To, &item.At, &item.SlowFrom})
                if (*time >= 0) *time += round.Offset;
        show.push_back(std::move(item));
    }
}

template <class F> void ForEachList(ReplayEdit& a, ReplayEdit& b, F each) {
    each(a.Speeds, b.Speeds), each(a.CameraRegions, b.CameraRegions), each(a.CameraKeys, b.CameraKeys);
    each(a.Transitions, b.Transitions), each(a.Effects, b.Effects), each(a.Overlays, b.Overlays);
    each(a.Sounds, b.Sounds), each(a.CrowdSounds, b.CrowdSounds), each(a.Crowd, b.Crowd), each(a.Repeats, b.Repeats);
}

}  // namespace

ReplayEdit RoundEdit(ReplayEdit show, float offset) {
    show.TrimStart = 0, show.TrimEnd = -1;
    ForEachList(show, show, [](auto& list, auto&) { list.clear(); });
    for (ReplayAudio& clip : show.Audio) clip.Start -= offset, clip.End -= offset;
    return show;
}

void Splice(ReplayEdit& show, ReplayEdit part, const ReplayRound& round, bool first, bool last, std::string_view eventName) {
    std::erase_if(part.Transitions, [&](const ReplayTransition& transition) {
        return transition.Type == ReplayTransitionType::StingerLogo
                   ? !first
                   : transition.Type == ReplayTransitionType::DipBlack && !last;
    });
    std::erase_if(part.Overlays, [&](const ReplayOverlay& overlay) {
        return overlay.Stat == "Open" ? !first : IsEndGraphic(overlay) && !last;
    });
    for (ReplayOverlay& overlay : part.Overlays)
        if (overlay.Stat == "Open") overlay.Text = eventName;
    ForEachList(show, part, [&](auto& all, auto& own) { MoveInto(all, own, round); });
}

void AddRoundBreak(ReplayEdit& show, const ReplayRound& round, int index, float at, float showStart) {
    show.Transitions.push_back({.Time = ShiftPlayback(show, at, -kRoundDip / 2, showStart),
                                .Type = ReplayTransitionType::DipBlack,
                                .Duration = kRoundDip,
                                .Auto = true});
    const float from = ShiftPlayback(show, at, kRoundDip / 2 + kRoundCardDelay, round.End());
    ReplayOverlay card = DriverCard(from, ShiftPlayback(show, from, kRoundCardHold, round.End()), -1);
    if (card.Start >= card.End) return;
    card.Text = RoundTitle(round.Source->Meta, index + 1);
    const auto& trucks = round.Source->Trucks;
    if (const auto rival = std::ranges::find(trucks, false, &ReplayTruck::IsPlayer); rival != trucks.end()) {
        card.Truck = ShowNumber(round, int(rival - trucks.begin()));
        card.Text = Language::GetTranslation(LanguageKey("replay_round_vs", "{0} · VS").With(card.Text));
    }
    show.Overlays.push_back(std::move(card));
}

std::string RoundTitle(const ReplayMeta& meta, int fallback) {
    if (!meta.RoundName.empty()) return meta.RoundName;
    return Language::GetTranslation(
        LanguageKey("replay_round_n", "ROUND {0}").With(meta.Round >= 1 ? meta.Round : fallback));
}

}  // namespace game::directing
