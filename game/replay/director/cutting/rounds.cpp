#include "game/replay/director/cutting/rounds.h"

#include "game/framework/localization/language.h"
#include "game/replay/director/cutting/graphics.h"

namespace game::directing {
namespace {

constexpr float kRoundDip = 0.8f, kRoundCardDelay = 0.3f, kRoundCardHold = 3;

int ShowNumber(const ReplayRound& round, int truck) {
    return truck >= 0 && truck < std::ssize(round.trucks) ? round.trucks[truck] : truck;
}

// Moves items of any kind into the show, and turns the round's times and truck numbers into those of the show.
template <class Item> void MoveInto(std::vector<Item>& show, std::vector<Item>& part, const ReplayRound& round) {
    for (Item& item : part) {
        if constexpr (requires { item.start; }) item.start += round.offset, item.end += round.offset;
        if constexpr (requires { item.time; }) item.time += round.offset;
        if constexpr (requires { item.truck; }) item.truck = ShowNumber(round, item.truck);
        if constexpr (requires { item.lookAtTruck; }) item.lookAtTruck = ShowNumber(round, item.lookAtTruck);
        if constexpr (std::same_as<Item, ReplayRepeat>)
            for (float* time : {&item.from, &item.to, &item.at, &item.slowFrom})
                if (*time >= 0) *time += round.offset;
        show.push_back(std::move(item));
    }
}

template <class F> void ForEachList(ReplayEdit& a, ReplayEdit& b, F each) {
    each(a.speeds, b.speeds), each(a.cameraRegions, b.cameraRegions), each(a.cameraKeys, b.cameraKeys);
    each(a.transitions, b.transitions), each(a.effects, b.effects), each(a.overlays, b.overlays);
    each(a.sounds, b.sounds), each(a.crowdSounds, b.crowdSounds), each(a.crowd, b.crowd), each(a.repeats, b.repeats);
}

}  // namespace

ReplayEdit RoundEdit(ReplayEdit show, float offset) {
    show.trimStart = 0, show.trimEnd = -1;
    ForEachList(show, show, [](auto& list, auto&) { list.clear(); });
    for (ReplayAudio& clip : show.audio) clip.start -= offset, clip.end -= offset;
    return show;
}

void Splice(ReplayEdit& show, ReplayEdit part, const ReplayRound& round, bool first, bool last, std::string_view eventName) {
    std::erase_if(part.transitions, [&](const ReplayTransition& transition) {
        return transition.type == ReplayTransitionType::StingerLogo
                   ? !first
                   : transition.type == ReplayTransitionType::DipBlack && !last;
    });
    std::erase_if(part.overlays, [&](const ReplayOverlay& overlay) {
        return overlay.stat == "Open" ? !first : IsEndGraphic(overlay) && !last;
    });
    for (ReplayOverlay& overlay : part.overlays)
        if (overlay.stat == "Open") overlay.text = eventName;
    ForEachList(show, part, [&](auto& all, auto& own) { MoveInto(all, own, round); });
}

void AddRoundBreak(ReplayEdit& show, const ReplayRound& round, int index, float at, float showStart) {
    show.transitions.push_back({.time = ShiftPlayback(show, at, -kRoundDip / 2, showStart),
                                .type = ReplayTransitionType::DipBlack,
                                .duration = kRoundDip,
                                .automatic = true});
    const float from = ShiftPlayback(show, at, kRoundDip / 2 + kRoundCardDelay, round.End());
    ReplayOverlay card = DriverCard(from, ShiftPlayback(show, from, kRoundCardHold, round.End()), -1);
    if (card.start >= card.end) return;
    card.text = RoundTitle(round.source->meta, index + 1);
    const auto& trucks = round.source->trucks;
    if (const auto rival = std::ranges::find(trucks, false, &ReplayTruck::isPlayer); rival != trucks.end()) {
        card.truck = ShowNumber(round, int(rival - trucks.begin()));
        card.text = Language::GetTranslation(LanguageKey("replay_round_vs", "{0} · VS").With(card.text));
    }
    show.overlays.push_back(std::move(card));
}

std::string RoundTitle(const ReplayMeta& meta, int fallback) {
    if (!meta.roundName.empty()) return meta.roundName;
    return Language::GetTranslation(
        LanguageKey("replay_round_n", "ROUND {0}").With(meta.round >= 1 ? meta.round : fallback));
}

}  // namespace game::directing
