#include "game/replay/ghost/ghost_scoreboard.h"

#include "engine/core/time.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {

void GhostScoreboard::Write(const char* label, const std::string& text) const {
    root_.Find<ui::doc::Label>(label)->Set(text);
}

std::string GhostScoreboard::Show(const Rivals::Ladder& ladder, const Standing& player) {
    root_.Class("hidden", false);
    if (std::exchange(shownYou_, player.score) != player.score)
        Write("player-score", player.score ? FormatNumber(*player.score, "N0") : "");
    const int above = ladder->CountAbove(player.key), rank = ladder->RankOf(player.key, above);
    if (std::exchange(shownRank_, rank) != rank) Write("player-rank", std::to_string(rank));

    const bool passed = above < std::exchange(lastAbove_, above);
    if (passed) passedUntil_ = Time::Now() + PassedHold;
    const bool below = above < ladder->Count() && (above == 0 || Time::Now() < passedUntil_);
    ShowRival(ladder, below ? above : above - 1, below, player);
    return passed ? ladder->NameAt(above) : "";
}

void GhostScoreboard::ShowRival(const Rivals::Ladder& ladder, int index, bool below, const Standing& player) {
    const int score = player.score ? RoundToInt(float(ladder->ScoreAt(index)) * player.pace) : ladder->ScoreAt(index);
    const bool another = std::exchange(shownRival_, index) != index;
    if (std::exchange(shownBelow_, below) != below || another)
        Write("ghost-rank", std::to_string(ladder->RankAt(index) + below));
    if (std::exchange(shownRivalScore_, score) != score || another) {
        const LanguageKey row = player.score ? LanguageKey("ghost_rival_row", "") : LanguageKey("ghost_rival_row_time", "");
        const std::string value = player.score ? FormatNumber(score, "N0") : TimeHelperS::MSSmm(score / 1000.f);
        Write("ghost-name", Language::GetTranslation(row.With(ladder->NameAt(index), value)));
    }
    root_.Class("player-leads", below);  // the row of whoever leads is on top
}

}  // namespace game
