#include "game/screens/rooms/match_board.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/data/store/game_units.h"
#include "game/driving/hud/drive_hud.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

using Board = MultiplayerMatchBoard;

static constexpr double kPointsTake = 0.3, kEarningsTake = 1;  // seconds

int Board::CountUp::Now(double seconds) const {
    const double left = 1 - std::clamp((Time::Unscaled() - since) / seconds, 0., 1.);
    return int(std::nearbyint(from + (double(to) - from) * (1 - left * left)));
}
void Board::CountUp::Set(int value, double seconds) {
    if (value == to) return;
    *this = {value > to ? Now(seconds) : value, value, Time::Unscaled()};
}

bool Board::WireUI(doc::Element& root) {
    if (!root.Find("board")) return false;
    LocalizeTree(root);
    WireShape(root.Find("board"), "narrow", UIButtonDriveHud::kRoomBesideScore);
    WireClick(root.Find<doc::Button>("next-btn"), [this] { onContinue(); });
    WireClick(root.Find<doc::Button>("leave-btn"), [this] { onLeave(); });
    WireClick(root.Find<doc::Button>("next-match-btn"), [this] { onNextMatch(); });
    ShowElement(root, "board", visible_);
    ShowElement(root, "countdown", false);
    for (const char* named : {"stat-longest-holder", "stat-highest-holder", "stat-mult-holder", "note"})
        root.Find<doc::Label>(named)->SetMarkup(false);  // the text may come from a player
    changed_ = true;
    lines_.clear();
    return true;
}

void Board::ShowRanking(std::vector<Row> rows) {
    if (rows == rows_) return;
    rows_ = std::move(rows);
    changed_ = true;
}

void Board::ShowNote(std::string note) {
    changed_ |= note != note_;
    note_ = std::move(note);
}

void Board::ShowClock(int secondsLeft, bool isOvertime) {
    const std::pair now(std::max(secondsLeft, -1), isOvertime);
    changed_ |= std::exchange(clock_, now) != now;
}

void Board::ShowCountdown(int seconds) {
    if (!IsWired() || std::exchange(countdown_, seconds) == seconds) return;
    doc::Element* const label = Root()->Find("countdown").get();
    ShowElement(*Root(), "countdown", seconds > 0);
    WriteText(*Root(), "countdown", std::to_string(seconds));
    label->Class("ticks");
    label->After(1, [label] { label->Class("ticks", false); });
}

void Board::ShowResults(int earned, int secondsLeft, bool canContinue) {
    if (!IsWired()) return;
    if (!std::exchange(results_, true)) keys_.Begin("next-btn", BoardKeys::kResultsWait);
    Root()->Class("results", true);
    earned_.Set(earned, kEarningsTake);
    WriteText(*Root(), "earnings-value", CashText(earned_.Now(kEarningsTake)));
    WriteText(*Root(), "lobby-countdown", std::to_string(secondsLeft));
    ShowElement(*Root(), "next-btn", canContinue);
    ShowElement(*Root(), "next-match-btn", bool(onNextMatch));
}

void Board::ShowBesidePodium() {
    if (IsWired()) Root()->Class("beside-podium", true);
}

void Board::ShowStats(const Best& longestJump, const Best& highestJump, const Best& multiplier) {
    if (!IsWired()) return;
    const auto show = [&](const char* name, const Best& best, std::string value) {
        WriteText(*Root(), std::string(name) + "-holder", best.name);
        WriteText(*Root(), name, best.value > 0 ? value : "-");
    };
    const auto length = [](float metres) {
        return fmt::format("{} {}", GameUnits::DistanceFromMetres(metres), GameUnits::DistanceLabel());
    };
    show("stat-longest", longestJump, length(longestJump.value));
    show("stat-highest", highestJump, length(highestJump.value));
    show("stat-mult", multiplier, fmt::format("{:.0f}x", multiplier.value));
}

void Board::SetVisible(bool visible) {
    visible_ = visible;
    if (IsWired()) ShowElement(*Root(), "board", visible);
}

void Board::OnUpdate() {
    if (!IsWired()) return;
    if (std::exchange(changed_, false)) Fill();
    ShowElement(*Root(), "board", visible_ && (results_ || !UIPause::IsPaused()));  // the standings would lie on the menu
    ShowPing();
    PulseRunning();
    CountPoints();
    if (results_ && ScreenIsFree()) keys_.Update(*Root());
}

// Shows how long the player's own packets take to the relay and back.
void Board::ShowPing() {
    constexpr int kGood = 100, kPassable = 250;  // milliseconds
    const NetworkSession* const session = FusionUtility::Runner();
    if (!session || Time::Unscaled() < nextPing_) return;
    nextPing_ = Time::Unscaled() + 1;
    const int ping = int(std::nearbyint(session->RoundTrip() * 1000));
    const auto label = Root()->Find<doc::Label>("ping");
    label->Set(fmt::format("{} ms", ping));
    label->Class("passable", ping > kGood && ping <= kPassable);
    label->Class("bad", ping > kPassable);
}

void Board::Fill() {
    Arrange();
    for (std::size_t i = 0; i < rows_.size(); i++) {
        lines_[i].element->Find<doc::Label>({}, "rank")->Set(ToLocalizedOrdinal(int(i) + 1));
        ShowRow(lines_[i], rows_[i]);
    }
    ShowElement(*Root(), "ping", !rows_.empty());  // hidden before the start, when the lights are in the same place
    WriteText(*Root(), "note", note_);
    ShowElement(*Root(), "clock", clock_.first >= 0);
    WriteText(*Root(), "clock", TimeHelperS::MMSS(float(std::max(clock_.first, 0))));
    Root()->Find("clock")->Class("overtime", clock_.second);
}

// Moves each row to its driver's place.
void Board::Arrange() {
    doc::Element& list = *Root()->Find("rank-list");
    const bool isSame =
        std::ranges::is_permutation(lines_, rows_, {}, [](const Line& line) { return line.row.id; }, &Row::id);
    if (!isSame) {
        list.Clear();
        lines_.clear();
        for (const Row& row : rows_) {
            Line& line = lines_.emplace_back();
            line.row.id = row.id;
            line.points = {row.score, row.score};
            line.element = list.AddNew();
            line.element->Class("rank-row");
            for (const char* cls : {"rank", "name", "score", "prize"}) {
                const auto label = line.element->AddNew<doc::Label>();
                label->SetMarkup(false);  // a name is a player's own text
                label->Class(cls);
            }
            line.score = line.element->Find<doc::Label>({}, "score");
        }
    }
    for (std::size_t i = 0; i < rows_.size(); i++) {
        const auto found = std::ranges::find(lines_, rows_[i].id, [](const Line& line) { return line.row.id; });
        const auto place = lines_.begin() + std::ptrdiff_t(i);
        if (found == place) continue;
        std::rotate(place, found, found + 1);
        doc::Element* const row = place->element.get();
        list.Insert(int(i), place->element);
        row->Class("rises");
        row->After(1, [row] { row->Class("rises", false); });
    }
}

void Board::ShowRow(Line& line, const Row& row) {
    doc::Element* const element = line.element.get();
    if (line.row.multiplier > 0 && row.score < line.row.score) {  // the score has fallen: the combo is lost
        element->Class("crash");
        element->After(600, [element] { element->Class("crash", false); });
    }
    if (row.multiplier < 2) line.score->Inline().Opacity(doc::Unset);
    line.row = row;
    element->Class("own", row.isLocal);
    element->Class("gone", !row.isHere);
    element->Class("watched", row.isWatched);
    element->Class("overtime", row.isOvertime);
    element->Find<doc::Label>({}, "name")->Set(row.isLocal ? Language::GetTranslation({"YOU", "YOU"}) : row.name);
    line.points.Set(row.score, kPointsTake);
    element->Find<doc::Label>({}, "prize")->Set(row.prize && row.isHere ? CashText(row.prize) : "");
    if (row.isHere) return;
    line.score->Set(Language::GetTranslation({"mp_player_left", "LEFT"}));
    line.shown = -1;
}

// Scores with a running combo pulse, since that can still be lost.
void Board::PulseRunning() {
    constexpr float kPeriod = 0.9f;  // seconds
    const auto phase = float(std::fmod(Time::Unscaled(), kPeriod) / kPeriod);
    for (Line& line : lines_)
        if (line.row.multiplier >= 2)
            line.score->Inline().Opacity(0.75f + 0.25f * std::cos(phase * 2 * std::numbers::pi_v<float>));
}

void Board::CountPoints() {
    for (Line& line : lines_) {
        const int now = line.points.Now(kPointsTake);
        if (line.row.isHere && std::exchange(line.shown, now) != now) line.score->Set(FormatNumber(now, "N0"));
    }
}

void Board::Describe(Type<Board>& t) { t.Name("MultiplayerMatchBoard").Base<UXMLController>(); }

}  // namespace game
