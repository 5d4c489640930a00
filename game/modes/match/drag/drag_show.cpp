// What each peer sees of a drag race: the board, and the race of others.
#include <algorithm>
#include <bit>
#include <climits>
#include <cmath>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/store/game_units.h"
#include "game/driving/hud/crowd.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/levels/objects/level.h"
#include "game/modes/match/drag/drag_runner.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/screens/rooms/match_spectator.h"
#include "game/shell/pause_menu.h"
#include "game/shell/prizes.h"

using namespace engine;

namespace game {

using Runner = MultiplayerDragRaceManager;
using Panels = DragBoard::Panels;
using enum DragEventPhase;

static constexpr double kAmberStep = 0.5, kPreStage = 0.6, kStage = 1.4, kTreeAfterGreen = 3, kSplitHold = 1.5;  // seconds
static constexpr int kPhotoFinish = 20;                                                                          // ms

static std::string Translated(const LanguageKey& key) { return Language::GetTranslation(key); }
static std::string Seconds(int ms) { return TimeHelperS::SmmmDot(float(ms) / 1000); }
static int FromLaunch(const DragLane& lane) { return lane.elapsedMs - std::max(lane.reactionMs, 0); }

// ---- The race of others

// Players who don't race watch the driver who leads. Those who have given up watch the other one.
void Runner::Watch() {
    if (Races()) return;
    if (!spectator_) {
        spectator_ = &MatchSpectator::Begin(!run_, {});
        if (!EntrantOf(Network()->Session().Local())) spectator_->ShowNote(MatchSpectator::NextMatch());
    }
    if (netPhase_ < HeatIntro) return;  // the trucks that are still here came from the room, and are about to go
    int lane = netPhase_ == Racing && TruckIn(1) && (!TruckIn(0) || Progress(1) > Progress(0) + 0.05f) ? 1 : 0;
    if (gaveUp_) lane = 1 - lane_;
    const NetworkTruck* truck = TruckIn(lane) ? TruckIn(lane) : TruckIn(1 - lane);
    if (!truck || !truck->carController->isInit || spectator_->Watched() == truck->carController.Get()) return;
    if (spectator_->Watched() && netPhase_ != Racing) return;
    StopRoutines();
    spectator_->Watch(*truck->carController, *LoadedLevel().levelCameras.front()->Parent());
}

// ---- Names

std::string Runner::RoundName(const Copy& copy, int heat) const {
    const DragBracket& bracket = copy.bracket;
    if (bracket.IsRaceOff())
        return Translated(LanguageKey("mp_drag_race_of", "RACE {0} OF {1}").With(bracket.RoundOf(heat) + 1, 3));
    const int match = bracket.BoardMatch(heat);
    if (match == 6) return Translated({"FINAL", "FINAL"});
    if (match >= 4) return Translated({"SEMI FINAL", "SEMI FINAL"});
    if (match >= 0) return Translated({"QUARTER FINAL", "QUARTER FINAL"});
    const auto [first, last] = bracket.PlacesFor(heat);
    return Translated(LanguageKey("mp_drag_places", "PLACES {0}-{1}").With(first, last));
}

std::string Runner::HeatText(const Copy& copy, int heat) const {
    const DragBracket& bracket = copy.bracket;
    if (bracket.IsRaceOff())
        return Translated(
            LanguageKey("mp_drag_series", "{0} - {1}").With(bracket.RaceOffWinsOf(1), bracket.RaceOffWinsOf(2)));
    const int heats = bracket.GroupSize(bracket.RoundOf(heat));
    if (heats < 2) return "";
    return Translated(LanguageKey("mp_drag_heat", "HEAT {0} OF {1}").With(bracket.IndexInGroup(heat) + 1, heats));
}

std::string Runner::ChipText(const Copy& copy) const {
    const int own = EntrantOf(Network()->Session().Local());
    const LanguageKey watches("mp_drag_spectating", "SPECTATING");
    if (!own) return Translated(watches);
    if (copy.bracket.IsOut(own)) return Translated({"mp_drag_eliminated", "ELIMINATED"});
    if (netPhase_ == Gathering || netPhase_ == Intro || netPhase_ == Bracket) return "";
    return Translated(LocalLane() >= 0 ? LanguageKey("mp_drag_youre_up", "YOU'RE UP") : watches);
}

std::string Runner::DriverOf(int entrant) const {
    const std::string& known = drivers_[std::size_t(entrant) - 1];
    return NetworkEntity::DisplayName(known.empty() ? netEntrants_[entrant - 1].driver.Text() : known);
}

// Players write these names themselves, so whoever may not chat is not shown what others have sent.
std::string Runner::TruckNameOf(int entrant) const {
    const DragEntrant one = netEntrants_[entrant - 1];
    if (OnlineChat::IsAllowed()) return one.truck.Text();
    const NetworkPlayer* const player = NetworkPlayer::GetPlayer(one.player);
    const NetworkTruck* const truck = player ? player->Truck() : nullptr;
    return truck ? truck->truckName : "";
}

DragBoard::RacerView Runner::RacerIn(int lane) const {
    const int entrant = LaneAt(2 * Heat() + lane).entrant;
    if (entrant < 1) return {.seed = {}, .name = Translated({"mp_drag_bye", "BYE"}), .truck = {}};
    const bool isLocal = entrant == EntrantOf(Network()->Session().Local());
    return {"#" + std::to_string(entrant), DriverOf(entrant), TruckNameOf(entrant), isLocal};
}

// ---- Once for each phase

void Runner::Show() {
    if (!board_->IsWired()) return;
    int decided = 0;
    for (int heat = 0; heat < netWinners_.size(); heat++) decided += netWinners_[heat] != 0;
    const Shown now{netPhase_,
                    Heat(),
                    netHeatRun_,
                    EntrantOf(Network()->Session().Local()),
                    decided,
                    netPhase_ == Holding ? MissingLanes() : 0,
                    netPhase_ == Intro ? netReadyMask_.Get() : 0};
    if (std::exchange(shown_, now) != now) ShowPhase();
    // Hidden in the pause menu, since it would cover the way out
    if (std::exchange(paused_, UIPause::IsPaused()) != UIPause::IsPaused())
        ShowElement(*board_->Root(), "drag", !UIPause::IsPaused());
    ShowWhoIsAway();
    ShowLive();
}

void Runner::ShowPhase() {
    if (question_) question_->Destroy();  // those who were missing may be back
    const auto copy = Witnessed();
    const std::string round = RoundName(*copy, Heat()), heat = HeatText(*copy, Heat());
    PayOnceDecided(*copy);
    // hides the note that the player is away, since they are back
    if (spectator_ && shown_.entrant) spectator_->ShowNote(LanguageKey::None);
    board_->SetChip(netPhase_ == Results ? "" : ChipText(*copy));
    board_->SetBug(round, heat);
    board_->SetLanes(RacerIn(0), RacerIn(1));
    switch (netPhase_) {
        case None: return board_->ShowPanels(Panels::None);
        case Gathering: board_->SetBug("", ""); return board_->ShowPanels(Panels::Waiting);
        case Intro: return ShowBracket(*copy, -1, false);
        case Bracket: return ShowBracket(*copy, WinnerOf(Heat()) ? -1 : Heat(), true);
        case HeatIntro:
            board_->SetVersus(heat.empty() ? round : Language::Joined({round, " \u00B7 ", heat}), RacerIn(0), RacerIn(1));
            return board_->ShowPanels(Panels::Versus);
        case Staging:
        case Racing: return ShowTree(true);
        case HeatResult: return ShowHeatResult(*copy);
        case Results: return ShowResults(*copy);
        case Holding:
            board_->SetHoldNames(shown_.missing == 3 ? RacerIn(0).name + " & " + RacerIn(1).name
                                                     : RacerIn(shown_.missing & 1 ? 0 : 1).name);
            return board_->ShowPanels(Panels::Hold);
    }
}

DragBoard::SlotView Runner::SlotOf(int entrant, int winner, bool isFirstRound) const {
    if (entrant < 1)
        return {
            .seed = {}, .name = isFirstRound ? Translated({"mp_drag_bye", "BYE"}) : "\u2014", .truck = {}, .isEmpty = true};
    return {.seed = std::to_string(entrant),
            .name = DriverOf(entrant),
            .truck = TruckNameOf(entrant),
            .isWinner = winner == entrant,
            .isLoser = winner && winner != entrant,
            .isLocal = entrant == EntrantOf(Network()->Session().Local())};
}

// The bracket has no boxes for races for lower places, so their drivers are named above it.
void Runner::ShowBracket(const Copy& copy, int liveHeat, bool animate) {
    const DragBracket& bracket = copy.bracket;
    const int champion = bracket.Champion();
    std::array<DragBoard::SlotView, DragBoard::kSlots> slots;
    for (int heat = 0; heat < bracket.HeatCount(); heat++)
        if (const int match = bracket.BoardMatch(heat); match >= 0 && !bracket.IsRaceOff())
            for (int lane = 0; lane < 2; lane++)
                slots[std::size_t(2 * match + lane)] = SlotOf(copy.lanes[std::size_t(2 * heat + lane)].entrant,
                                                              copy.winners[std::size_t(heat)], bracket.RoundOf(heat) == 0);
    for (int entrant = 1; bracket.IsRaceOff() && entrant <= 2; entrant++) {
        auto& slot = slots[std::size_t(DragBoard::kChampion) - 3 + std::size_t(entrant)];
        slot = SlotOf(entrant <= EntrantCount() ? entrant : 0, champion, true);
        if (!slot.isEmpty) slot.wins = bracket.RaceOffWinsOf(entrant), slot.winsNeeded = 2;
    }
    slots[DragBoard::kChampion] = SlotOf(champion, champion, false);
    board_->SetBracket(bracket.size, slots, liveHeat < 0 ? -1 : bracket.BoardMatch(liveHeat), animate);

    std::string heading = RoundName(copy, Heat());
    if (liveHeat >= 0 && bracket.BoardMatch(liveHeat) < 0)
        heading = Language::Joined({heading, " \u00B7 ", RacerIn(0).name, " - ", RacerIn(1).name});
    if (liveHeat >= 0 && bracket.IsRaceOff()) heading = Language::Joined({heading, " \u00B7 ", HeatText(copy, liveHeat)});
    if (liveHeat < 0 && netPhase_ == Bracket) heading = Translated({"mp_drag_champion", "CHAMPION"});
    board_->SetBracketRound(heading);
    board_->SetBug(Translated({"mp_drag_bracket", "DRAG BRACKET"}), "");
    board_->ShowPanels(Panels::Bracket);
}

void Runner::ShowHeatResult(const Copy& copy) {
    const int winner = HeatWinner();
    const auto laneOf = [&](int lane) { return copy.lanes[std::size_t(2 * Heat() + lane)]; };
    board_->ShowPanels(Panels::Timing | Panels::Result);
    const LanguageKey walkover("mp_drag_walkover", "WALKOVER");
    if (winner < 1) return board_->SetResult(Translated(walkover), "", "", "");
    const int side = laneOf(1).entrant == winner;
    const DragLane won = laneOf(side), lost = laneOf(1 - side);
    std::string detail;
    if (!lost.IsIn()) {
        detail = Translated(walkover);
    } else if (won.Has(LaneFlags::Finished) && lost.Has(LaneFlags::Finished)) {
        const int margin = lost.elapsedMs - won.elapsedMs;
        const LanguageKey how = margin <= kPhotoFinish ? LanguageKey("mp_drag_photo_finish", "PHOTO FINISH: {0} S")
                                : FromLaunch(won) > FromLaunch(lost)
                                    ? LanguageKey("mp_drag_holeshot", "WON AT THE START, BY {0} S")
                                    : LanguageKey("mp_drag_wins_by", "WINS BY {0} S");
        detail = Translated(how.With(Seconds(margin)));
    } else if (won.Has(LaneFlags::Finished)) {
        detail = Language::Joined({Translated({"mp_drag_et", "TIME"}), " ", Seconds(FromLaunch(won))});
    } else {
        detail =
            Language::Joined({Translated({"DNF", "DNF"}), ": ", Translated({"mp_drag_farthest", "WHO CAME FARTHEST WINS"})});
    }
    const DragBoard::RacerView racer = RacerIn(side);
    board_->SetResult(Translated({"mp_drag_winner", "WINNER"}), racer.name, racer.truck, detail);
    if (lost.IsIn()) Crowd::Applause(Crowd::CrowdExcitement::High, 3);
}

// Pays the prize as soon as it is decided. The last result and the champion are shown for ten seconds before the prizes are,
// and the player may leave then.
void Runner::PayOnceDecided(const Copy& copy) {
    const DragBracket& bracket = copy.bracket;
    const int own = EntrantOf(Network()->Session().Local());
    if (earned_ || own < 1 || !bracket.Champion() || bracket.NextHeat(bracket.RoundCount() - 1) >= 0) return;
    const auto placings = bracket.Placings(EntrantCount());
    const auto found = std::ranges::find(placings, own);
    if (found == placings.end()) return;
    const auto prizes = MultiplayerCashPrizes::ForField(EntrantCount());
    const std::size_t place = OwnPlace(std::size_t(found - placings.begin()), copy);
    earned_ = PayPrize(place < prizes.size() ? prizes[place] : 0);
}

// The player's place, counted from 0: as the host says, but never worse than the rounds that they have won allow.
std::size_t Runner::OwnPlace(std::size_t told, const Copy& copy) const {
    const int own = EntrantOf(Network()->Session().Local());
    const unsigned won = witness_.RoundsWonBy(own, copy.bracket);
    return std::min(told, std::size_t(copy.bracket.WorstPlaceOf(own, won) - 1));
}

void Runner::ShowResults(const Copy& copy) {
    const int own = EntrantOf(Network()->Session().Local()), champion = copy.bracket.Champion();
    const auto prizes = MultiplayerCashPrizes::ForField(EntrantCount());
    std::vector<DragBoard::StandingView> standings;
    for (const int entrant : copy.bracket.Placings(EntrantCount())) {
        const std::size_t place = entrant == own ? OwnPlace(standings.size(), copy) : standings.size();
        const int best = copy.bracket.BestCleanMs(entrant), prize = place < prizes.size() ? prizes[place] : 0;
        standings.push_back({DriverOf(entrant), TruckNameOf(entrant), best == INT_MAX ? "-" : Seconds(best),
                             prize ? CashText(prize) : "", entrant == own});
        if (entrant == own && !earned_) earned_ = PayPrize(prize);
    }
    DragBoard::RacerView first;
    if (champion > 0) {
        first.name = DriverOf(champion), first.truck = TruckNameOf(champion);
        Crowd::Applause(Crowd::CrowdExcitement::High, 5);
    }
    board_->SetBug("", "");
    board_->SetResults(first, standings, earned_.value_or(0) ? CashText(*earned_) : "");
    board_->ShowPanels(Panels::Results);
}

// ---- Each frame

void Runner::ShowLive() {
    const int left = std::max(0, int(std::ceil(SecondsTo(netPhaseEndTick_))));
    const int own = EntrantOf(Network()->Session().Local());
    switch (netPhase_) {
        case Gathering:
            return board_->SetWaiting(std::popcount(unsigned(netReadyMask_) & ((1u << EntrantCount()) - 1)), EntrantCount());
        case Intro: return board_->SetBracketCountdown({"mp_drag_starts_in", "STARTS IN"}, left);
        case Bracket:
            return board_->SetBracketCountdown(WinnerOf(Heat()) ? LanguageKey("mp_drag_results_in", "RESULTS IN")
                                                                : LanguageKey("mp_drag_next_heat_in", "NEXT RACE IN"),
                                               left);
        case Staging:
        case Racing: return ShowRace();
        case HeatResult:
            for (int lane = 0; lane < 2; lane++) board_->SetTiming(lane, TimesOf(lane));
            return;
        case Results: return board_->SetLobbyCountdown(left, IsMine() && SecondsTo(netPhaseStartTick_) <= -kResultsSkip);
        case Holding: {
            const auto voters = unsigned(HoldVoters());
            return board_->SetHold(left, own && voters >> (own - 1) & 1, own && netHoldVotes_ >> (own - 1) & 1,
                                   std::popcount(voters & unsigned(netHoldVotes_.Get())), std::popcount(voters) / 2 + 1);
        }
        default: return;
    }
}

// Players who race have times on their own display, and can't respawn before green.
void Runner::ShowTree(bool stands) {
    treeStands_ = stands;
    const Panels times = Races() ? Panels::None : Panels::Timing;
    board_->ShowPanels(stands ? Panels::Tree | times : times);
    if (UIButtonDrive* const controls = Races() ? UIButtonDrive::Instance() : nullptr)
        controls->Hud().SetVisible(DriveControl::Respawn, !stands);
}

void Runner::ShowRace() {
    bool isDismissed = SecondsTo(netGreenTick_) <= 0;
    for (int lane = 0; lane < 2; lane++) {
        const DragLane one = LaneAt(2 * Heat() + lane);
        isDismissed &= !one.IsIn() || one.Has(LaneFlags::Reacted | LaneFlags::Finished | LaneFlags::Dnf);
        board_->SetTiming(lane, TimesOf(lane));
    }
    isDismissed = netGreenTick_ && (isDismissed || SecondsTo(netGreenTick_) < -kTreeAfterGreen);
    if (treeStands_ == isDismissed) ShowTree(!isDismissed);
    board_->SetTree(LightsOf(0), LightsOf(1));
}

DragBoard::TreeLights Runner::LightsOf(int lane) const {
    using enum DragBoard::TreeLights;
    if (!netStageTick_) return None;
    const double staged = -SecondsTo(netStageTick_), toGreen = SecondsTo(netGreenTick_);
    const bool isFoul = LaneAt(2 * Heat() + lane).Has(LaneFlags::Foul) || (lane == lane_ && own_.Has(LaneFlags::Foul));
    auto lights = isFoul ? Red : None;
    if (staged >= kPreStage) lights |= PreStage;
    if (staged >= kStage) lights |= Stage;
    if (toGreen <= 0) return isFoul ? lights : lights | Green;
    if (toGreen > 3 * kAmberStep) return lights;
    return lights | (toGreen > 2 * kAmberStep ? Amber1 : toGreen > kAmberStep ? Amber2 : Amber3);
}

// Times count from the launch, as drag racers do it; the reaction time is shown beside them.
DragBoard::LaneLiveView Runner::TimesOf(int lane) {
    using enum DragBoard::Badge;
    DragLane one = LaneAt(2 * Heat() + lane);
    // the racer's own game knows this before the host does
    if (lane == lane_ && !one.Has(LaneFlags::Dnf | LaneFlags::Forfeit)) {
        one.reactionMs = own_.reactionMs, one.elapsedMs = own_.elapsedMs;
        one.flags = one.flags | own_.flags;
    }
    const bool isDone = one.Has(LaneFlags::Finished | LaneFlags::Dnf | LaneFlags::Forfeit);
    DragBoard::LaneLiveView view;
    if (one.entrant < 1) return view;
    view.progress = one.Has(LaneFlags::Finished) ? 100 : std::clamp(int(Progress(lane) * 100), 0, 100);
    if (one.Has(LaneFlags::Reacted)) view.reactionMs = one.reactionMs;
    if (one.Has(LaneFlags::Finished)) view.elapsedMs = FromLaunch(one);
    else if (netPhase_ == Racing && !isDone && one.Has(LaneFlags::Reacted | LaneFlags::Foul)) {
        view.elapsedMs = std::max(0, int(-SecondsTo(netGreenTick_) * 1000) - std::max(one.reactionMs, 0));
        view.isRunning = true;
        Split& split = splits_[std::size_t(lane)];
        if (split.next < split.at.size() && float(view.progress) >= 100 * split.at[split.next])
            split.next++, split.heldMs = view.elapsedMs, split.until = Time::Unscaled() + kSplitHold;
        if (Time::Unscaled() < split.until) view.elapsedMs = split.heldMs, view.isSplit = true, view.isRunning = false;
    }
    const bool bothRace = LaneAt(2 * Heat()).IsIn() && LaneAt(2 * Heat() + 1).IsIn();
    if (netPhase_ == Racing && !isDone && bothRace)
        view.lead = GameUnits::DistanceFromMetres((Progress(lane) - Progress(1 - lane)) * Line(lane).TrackLength());
    const bool hasWon = netPhase_ == HeatResult && HeatWinner() == one.entrant;
    view.badge = hasWon                        ? Win
                 : one.Has(LaneFlags::Forfeit) ? Forfeit
                 : one.Has(LaneFlags::Foul)    ? RedLight
                 : one.Has(LaneFlags::Dnf)     ? Dnf
                                               : None;
    return view;
}

// Tells who has gone and who is back. Players who were away when this player came are not mentioned, since many still load
// the arena when a match begins.
void Runner::ShowWhoIsAway() {
    int away = 0;
    for (int i = 0; i < EntrantCount(); i++) away |= int(netEntrants_[i].awayTick != 0) << i;
    const int gone = away & ~std::exchange(knownAway_, away).value_or(away);
    const int back = std::exchange(toldAway_, (toldAway_ | gone) & away) & ~away;
    if (!(gone | back) || netPhase_ == Results) return;
    const int entrant = std::countr_zero(unsigned(gone | back));
    const bool isGone = gone >> entrant & 1;
    const std::string name = NetworkEntity::DisplayName(netEntrants_[entrant].driver.Text());
    board_->ShowNotice(Translated(isGone ? LanguageKey("mp_drag_notice_away", "{0} HAS LOST THE LINE").With(name)
                                         : LanguageKey("mp_drag_notice_back", "{0} IS BACK").With(name)),
                       !isGone);
}

}  // namespace game
