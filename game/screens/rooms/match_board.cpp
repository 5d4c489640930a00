#include "game/screens/rooms/match_board.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/document_texts.h"
#include "game/multiplayer/session/fusion_utility.h"

using namespace engine;

namespace game {

using Board = MultiplayerMatchBoard;

bool Board::WireUI(doc::Element& root) {
    if (!root.Find("board")) return false;
    LocalizeTree(root);
    WireClick(root.Find<doc::Button>("next-btn"), [this] { onContinue(); });
    WireClick(root.Find<doc::Button>("leave-btn"), [this] { onLeave(); });
    ShowElement(root, "board", visible_);
    for (const char* named : {"stat-longest-holder", "stat-highest-holder", "stat-mult-holder", "note"})
        root.Find<doc::Label>(named)->SetMarkup(false);  // a player's own text
    changed_ = true;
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

void Board::ShowResults(int earned, int secondsLeft, bool canContinue) {
    if (!IsWired()) return;
    results_ = true;
    Root()->Class("results", true);
    WriteText(*Root(), "earnings-value", CashText(earned));
    WriteText(*Root(), "lobby-countdown", std::to_string(secondsLeft));
    ShowElement(*Root(), "next-btn", canContinue);
}

void Board::ShowBesidePodium() {
    if (IsWired()) Root()->Class("beside-podium", true);
}

void Board::ShowStats(const Best& longestJump, const Best& highestJump, const Best& multiplier) {
    if (!IsWired()) return;
    const auto show = [&](const char* name, const Best& best, std::string value) {
        WriteText(*Root(), std::string(name) + "-holder", best.name.empty() ? "-" : best.name);
        WriteText(*Root(), name, best.value > 0 ? value : "-");
    };
    show("stat-longest", longestJump, fmt::format("{:.1f} m", longestJump.value));
    show("stat-highest", highestJump, fmt::format("{:.1f} m", highestJump.value));
    show("stat-mult", multiplier, fmt::format("{:.0f}x", multiplier.value));
}

void Board::SetVisible(bool visible) {
    visible_ = visible;
    if (IsWired()) ShowElement(*Root(), "board", visible);
}

void Board::OnUpdate() {
    if (!IsWired()) return;
    if (std::exchange(changed_, false)) Fill();
    ShowPing();
    if (!results_ || !ScreenIsFree()) return;
    const int down = keys_.Read().down;
    if (down || !Root()->OnPanel()->Focused()) StepFocus(*Root(), down);
}

// One's own, there and back.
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
    doc::Element& list = *Root()->Find("rank-list");
    list.Clear();
    for (int rank = 1; const Row& row : rows_) {
        const auto line = list.AddNew();
        line->Class("rank-row");
        line->Class("own", row.isLocal);
        line->Class("gone", !row.isHere);
        const auto cell = [&](const char* cls, std::string text) {
            const auto label = line->AddNew<doc::Label>();
            label->SetMarkup(false);  // a name is a player's own text
            label->Class(cls);
            label->Set(text);
        };
        cell("rank", std::to_string(rank++));
        cell("name", row.name);
        cell("score", FormatNumber(row.score, "N0"));
        cell("prize", row.prize ? CashText(row.prize) : "");
    }
    ShowElement(*Root(), "ping", !rows_.empty());  // before the start, the lights stand there
    WriteText(*Root(), "note", note_);
}

void Board::Describe(Type<Board>& t) { t.Name("MultiplayerMatchBoard").Base<UXMLController>(); }

}  // namespace game
