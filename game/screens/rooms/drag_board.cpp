#include "game/screens/rooms/drag_board.h"

#include <fmt/format.h>

#include <utility>

#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/data/store/game_units.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {

using Board = DragBoard;

static constexpr const char* kPanels[] = {"waiting", "bracket", "versus", "tree", "timing", "result", "results", "hold"};
static constexpr const char* kBulbs[] = {"prestage", "stage", "amber1", "amber2", "amber3", "green", "red"};
static constexpr const char *kSides[] = {"l", "r"}, *kCards[] = {"versus-left", "versus-right"};

static constexpr float kRoomForChampion = 1360;  // units: four columns, and a margin

// Milliseconds. First the loser is struck out, then the winner appears in the next match.
static constexpr int kSettle = 450, kPop = 320, kArrive = 1150, kChampionArrives = 1600, kNotice = 3500;

// ---- Its parts

// Adds a label for a player's own text, or one that may contain a player's name.
static doc::Ptr<doc::Label> AddLabel(doc::Element& to, const char* cls) {
    const auto label = to.AddNew<doc::Label>();
    label->SetMarkup(false);
    label->Class(cls);
    return label;
}

static doc::Ptr<doc::Element> AddSlot(doc::Element& to) {
    const auto slot = to.AddNew();
    slot->Class("dr-slot");
    AddLabel(*slot, "dr-slot-seed");
    const auto who = slot->AddNew();
    who->Class("dr-slot-who");
    for (const char* cls : {"dr-slot-name", "dr-slot-truck"}) AddLabel(*who, cls);
    for (const char* cls : {"dr-slot-pips", "dr-slot-strike"}) slot->AddNew()->Class(cls);
    return slot;
}

bool Board::WireUI(doc::Element& root) {
    for (const char* panel : kPanels)
        if (!root.Find(panel)) return false;
    for (const char* named : {"curtain", "bug", "chip", "notice"}) ShowElement(root, named, false);
    for (const char* panel : kPanels) ShowElement(root, panel, false);
    LocalizeTree(root);
    WireShape(root.Find("drag"), "narrow", kRoomForChampion);
    for (std::size_t i = 0; i < kSlots; i++)
        slots_[i] = AddSlot(*root.Find(i == kChampion ? "champion" : fmt::format("match-{}", i / 2)));
    for (const char* named : {"notice", "hold-names", "result-name", "result-truck", "result-detail", "champion-name",
                              "champion-truck", "bracket-sub"})
        root.Find<doc::Label>(named)->SetMarkup(false);
    for (const char* card : {"versus-left", "versus-right", "timing-l", "timing-r"})
        for (const auto& label : root.Find(card)->FindAll<doc::Label>()) label->SetMarkup(false);
    WireClick(root.Find<doc::Button>("continue-btn"), [this] { onContinue(); });
    WireClick(root.Find<doc::Button>("leave-btn"), [this] { onLeave(); });
    WireClick(root.Find<doc::Button>("vote-btn"), [this] { onVote(); });
    return true;
}

void Board::Write(std::string_view label, std::string_view text) {
    WriteText(*Root(), label, text);
    ShowElement(*Root(), label, !text.empty());
}

void Board::OnUpdate() {
    if (!IsWired()) return;
    Root()->Find("drag")->Class("races", UIDrag::Instance() && !isCovered_);
    if (hasButtons_ && ScreenIsFree()) keys_.Update(*Root());
}

// ---- Around the panels

void Board::ShowPanels(Panels panels) {
    for (std::size_t i = 0; i < std::size(kPanels); i++) ShowElement(*Root(), kPanels[i], Has(panels, Panels(1 << i)));
    isCovered_ = (panels & (Panels::Bracket | Panels::Results)) != Panels::None;
    ShowElement(*Root(), "curtain", isCovered_);
    const bool isResults = Has(panels, Panels::Results);
    hasButtons_ = isResults || Has(panels, Panels::Hold);
    if (isResults) keys_.Begin("continue-btn", BoardKeys::kResultsWait);
    else keys_.Begin({}, 0);  // a vote is nothing that Enter should find by itself
    counted_ = {-1, -1};
}

bool Board::IsNews(int count, int of) { return std::exchange(counted_, std::pair(count, of)) != counted_; }

void Board::SetBug(std::string_view round, std::string_view heat) {
    Write("bug-round", round);
    Write("bug-heat", heat);
    ShowElement(*Root(), "bug", !round.empty());
}

void Board::SetChip(std::string_view text) { Write("chip", text); }

void Board::ShowNotice(std::string_view text, bool isGood) {
    const auto notice = Root()->Find<doc::Label>("notice");
    Write("notice", text);
    notice->Class("back", isGood);
    notice->Class("away", !isGood);
    notice_.Stop();
    notice_ = notice->After(kNotice, [this] { Write("notice", ""); });
}

void Board::SetWaiting(int ready, int total) {
    if (IsNews(ready, total)) Write("waiting-count", fmt::format("{} / {}", ready, total));
}

// ---- The bracket

void Board::SetBracket(int size, std::span<const SlotView, kSlots> slots, int liveMatch, bool animate) {
    for (doc::Timer& timer : animations_) timer.Stop();
    animations_.clear();
    if (std::exchange(size_, size) != size) shown_ = {};
    for (const int each : {2, 4, 8}) Root()->Find("bracket")->Class(fmt::format("size-{}", each), each == size);
    for (std::size_t i = 0; i < kSlots; i++) ApplySlot(i, slots[i], animate);
    for (int i = 0; i < kMatches; i++) {
        doc::Element& match = *Root()->Find(fmt::format("match-{}", i));
        match.Class("live", i == liveMatch && !animate);
        if (i == liveMatch && animate) Later(match, kArrive + kPop, [&match] { match.Class("live"); });
    }
}

static void SetPips(doc::Element& slot, int needed, int wins) {
    doc::Element& pips = *slot.Find({}, "dr-slot-pips");
    pips.Clear();
    for (int i = 0; i < needed; i++) {
        const auto pip = pips.AddNew();
        pip->Class("dr-pip");
        pip->Class("on", i < wins);
    }
}

void Board::ApplySlot(std::size_t index, const SlotView& now, bool animate) {
    doc::Element& slot = *slots_[index];
    const auto before = std::exchange(shown_[index], now);
    const bool moves = animate && before;
    const bool arrives = moves && !now.isEmpty && (before->isEmpty || before->name != now.name);
    const bool stays = moves && !arrives, wins = stays && now.isWinner && !before->isWinner,
               scores = stays && now.wins > before->wins, loses = stays && now.isLoser && !before->isLoser;
    for (const char* cls : {"crush", "pop", "pre-arrive"}) slot.Class(cls, false);
    slot.Class("winner", now.isWinner && !wins);
    slot.Class("loser", now.isLoser && !loses);
    slot.Class("local", now.isLocal);
    slot.Class("empty", now.isEmpty);
    slot.Find<doc::Label>({}, "dr-slot-seed")->Set(now.seed);
    slot.Find<doc::Label>({}, "dr-slot-name")->Set(now.name);
    slot.Find<doc::Label>({}, "dr-slot-truck")->Set(now.truck);
    SetPips(slot, now.winsNeeded, scores ? before->wins : now.wins);
    if (loses) {
        Later(slot, kSettle, [&slot] { slot.Class("crush"); });
        Later(slot, kSettle + kPop, [&slot] { slot.Class("crush", false), slot.Class("loser"); });
    }
    if (wins || scores)
        Pop(slot, kSettle, [&slot, isWinner = now.isWinner, needed = now.winsNeeded, won = now.wins] {
            slot.Class("winner", isWinner);
            SetPips(slot, needed, won);
        });
    if (!arrives) return;
    const int arrival = index == kChampion ? kChampionArrives : kArrive;
    slot.Class("pre-arrive");
    Later(slot, arrival, [&slot] { slot.Class("pre-arrive", false); });
    Pop(slot, arrival + kPop / 2, {});
}

void Board::Later(doc::Element& element, int milliseconds, std::function<void()> act) {
    animations_.push_back(element.After(milliseconds, std::move(act)));
}

void Board::Pop(doc::Element& element, int milliseconds, std::function<void()> with) {
    Later(element, milliseconds, [&element, with = std::move(with)] {
        element.Class("pop");
        if (with) with();
    });
    Later(element, milliseconds + kPop, [&element] { element.Class("pop", false); });
}

void Board::SetBracketRound(std::string_view text) { Write("bracket-sub", text); }

void Board::SetBracketCountdown(const LanguageKey& label, int seconds) {
    if (!IsNews(seconds)) return;
    WriteText(*Root(), "bracket-countdown-label", Language::GetTranslation(label));
    WriteText(*Root(), "bracket-countdown-time", fmt::format("{}:{:02}", seconds / 60, seconds % 60));
}

// ---- A race

void Board::WriteRacer(const std::string& card, const RacerView& racer) {
    Root()->Find(card)->Class("local", racer.isLocal);
    Write(card + "-seed", racer.seed);
    Write(card + "-name", racer.name);
    Write(card + "-truck", racer.truck);
}

void Board::SetVersus(std::string_view heading, const RacerView& left, const RacerView& right) {
    WriteText(*Root(), "versus-heading", heading);
    WriteRacer(kCards[0], left);
    WriteRacer(kCards[1], right);
}

void Board::SetLanes(const RacerView& left, const RacerView& right) {
    for (int side = 0; side < 2; side++) {
        const std::string row = std::string("timing-") + kSides[side];
        Root()->Find(row)->Class("local", (side ? right : left).isLocal);
        WriteText(*Root(), row + "-name", (side ? right : left).name);
    }
}

void Board::SetTree(TreeLights left, TreeLights right) {
    const std::array lights{left, right};
    for (std::size_t side = 0; side < 2; side++) {
        if (std::exchange(tree_[side], lights[side]) == lights[side]) continue;
        for (std::size_t i = 0; i < std::size(kBulbs); i++)
            Root()->Find(fmt::format("{}-{}", kSides[side], kBulbs[i]))->Class("lit", Has(lights[side], TreeLights(1 << i)));
    }
}

// A running time has tenths, so that it can be read; a final time has thousandths.
static std::string TimeText(int ms, bool isRunning) {
    if (ms < 0) return "";
    return isRunning ? fmt::format("{}.{}", ms / 1000, ms / 100 % 10) : TimeHelperS::SmmmDot(float(ms) / 1000);
}

static std::string ReactionText(int ms) { return (ms < 0 ? "-" : "") + TimeText(std::abs(ms), false); }

static std::string BadgeText(Board::Badge badge) {
    switch (badge) {
        using enum Board::Badge;
        case Win: return Language::GetTranslation({"mp_drag_win", "WIN"});
        case Forfeit: return Language::GetTranslation({"mp_drag_forfeit", "OUT"});
        case RedLight: return Language::GetTranslation({"mp_drag_red_light", "RED LIGHT"});
        case Dnf: return Language::GetTranslation({"DNF", "DNF"});
        default: return "";
    }
}

void Board::SetTiming(int side, const LaneLiveView& lane) {
    auto& shown = timing_[std::size_t(side)];
    if (shown == lane) return;
    shown = lane;
    const std::string row = std::string("timing-") + kSides[side];
    Root()->Find(row)->Class("winner", lane.badge == Badge::Win);
    Root()->Find(row)->Class("split", lane.isSplit);
    Root()->Find(row + "-progress")->Inline().Width(doc::Percent(float(lane.progress)));
    WriteText(*Root(), row + "-rt", lane.reactionMs ? ReactionText(*lane.reactionMs) : "");
    WriteText(*Root(), row + "-et", TimeText(lane.elapsedMs, lane.isRunning));
    const bool leads = lane.badge == Badge::None && lane.lead > 0;
    Root()->Find(row)->Class("leads", leads);
    // The badge keeps its room when empty, or the bars could not be compared.
    WriteText(*Root(), row + "-badge",
              leads ? fmt::format("+{} {}", lane.lead, GameUnits::DistanceLabel()) : BadgeText(lane.badge));
}

void Board::SetResult(std::string_view title, std::string_view name, std::string_view truck, std::string_view detail) {
    WriteText(*Root(), "result-title", title);
    Write("result-name", name);
    Write("result-truck", truck);
    Write("result-detail", detail);
}

// ---- Results, and players who are missing

void Board::SetResults(const RacerView& champion, std::span<const StandingView> standings, std::string_view prize) {
    Write("champion-name", champion.name);
    Write("champion-truck", champion.truck);
    Write("prize-value", prize);
    ShowElement(*Root(), "prize-panel", !prize.empty());
    doc::Element& list = *Root()->Find("standings");
    list.Clear();
    for (int place = 1; const StandingView& one : standings) {
        const auto row = list.AddNew();
        row->Class("dr-standing-row");
        row->Class("local", one.isLocal);
        row->Class("first", place == 1);
        AddLabel(*row, "row-place")->Set(std::to_string(place++));
        AddLabel(*row, "row-name")->Set(one.name);
        AddLabel(*row, "row-truck")->Set(one.truck);
        AddLabel(*row, "row-et")->Set(one.bestEt);
        AddLabel(*row, "row-prize")->Set(one.prize);
    }
}

void Board::SetLobbyCountdown(int seconds, bool canContinue) {
    if (!IsNews(seconds, canContinue)) return;
    WriteText(*Root(), "lobby-countdown", std::to_string(seconds));
    ShowElement(*Root(), "lobby-panel", seconds > 0);
    ShowElement(*Root(), "continue-btn", canContinue);
}

void Board::SetHoldNames(std::string_view names) { WriteText(*Root(), "hold-names", names); }

void Board::SetHold(int seconds, bool canVote, bool hasVoted, int votes, int needed) {
    if (!IsNews(seconds, votes * 100 + needed * 10 + canVote * 2 + hasVoted)) return;
    WriteText(*Root(), "hold-count", std::to_string(seconds));
    ShowElement(*Root(), "vote-btn", canVote);
    const auto vote = Root()->Find<doc::Button>("vote-btn");
    vote->Enable(!hasVoted);
    vote->Set(Language::Joined(
        {Language::GetTranslation({"mp_drag_go_on", "GO ON WITHOUT THEM"}), fmt::format(" ({}/{})", votes, needed)}));
}

void Board::Describe(Type<Board>& t) { t.Name("MultiplayerDragRaceUI").Base<UXMLController>(); }

}  // namespace game
