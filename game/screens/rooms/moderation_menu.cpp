#include "game/screens/rooms/moderation_menu.h"

#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/words.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/moderation/moderation.h"

using namespace engine;

namespace game {
namespace {

constexpr int kAboveOverlay = 31100;

struct BanDuration {
    LanguageKey label;
    int minutes;
};
const BanDuration kBanDurations[] = {{{"ban_1_hour", "1 hour"}, 60},
                                     {{"ban_24_hours", "24 hours"}, 1440},
                                     {{"ban_7_days", "7 days"}, 10080},
                                     {{"Permanent", "Permanent"}, 0}};

void AskReason(PlayerRef target, const std::string& account, const std::string& name, int minutes) {
    const auto ban = [=](std::string reason) {
        if (const auto moderation = MultiplayerModeration::instance)
            moderation->RequestBanAsync(target, account, std::move(reason), minutes).Forget();
    };
    DialogUtil::ShowTextInputDialog(
        LanguageKey("ban_reason", "Ban {0} — reason?").With(EscapeRichText(name)), ban,
        {.confirmKey = {"menu_multiplayer_freeroam_hud_ban", "BAN"}, .canvasSortingOrder = kAboveOverlay});
}

}  // namespace

void MultiplayerModerationMenu::AskToKick(PlayerRef target, const std::string& name, std::function<void()> voted) {
    const auto vote = [=] {
        if (const auto moderation = MultiplayerModeration::instance) moderation->RequestKick(target);
        if (voted) voted();
    };
    DialogUtil::ShowLossDialog(
        LanguageKey("mp_vote_kick", "Vote to kick {0}? You can't take your vote back.").With(EscapeRichText(name)), vote,
        {"Vote kick", "Vote kick"}, CommonKeys::Cancel);
}

void MultiplayerModerationMenu::PromptBan(PlayerRef target, const std::string& account, const std::string& name) {
    std::vector<ListSelectionItem> choices;
    for (const auto& [label, minutes] : kBanDurations)
        choices.push_back(
            {Language::GetTranslation(label), [=, minutes = minutes] { AskReason(target, account, name, minutes); }});
    DialogUtil::ShowListSelectionDialog(LanguageKey("ban_for", "Ban {0} for…").With(EscapeRichText(name)), {},
                                        std::move(choices), {}, {}, kAboveOverlay);
}

bool MultiplayerModerationMenu::HasAnythingFor(PlayerRef target) {
    const MultiplayerModeration* const moderation = MultiplayerModeration::instance.Get();
    return moderation && NetworkPlayer::GetPlayer(target) &&
           (moderation->CanVoteKick(target) || MultiplayerModeration::LocalCanBan());
}

void MultiplayerModerationMenu::Open(PlayerRef target) {
    if (!HasAnythingFor(target)) return;
    const NetworkPlayer* const player = NetworkPlayer::GetPlayer(target);
    const std::string name = NetworkEntity::DisplayNameOr(player, "Player");
    std::vector<ListSelectionItem> choices;
    if (MultiplayerModeration::instance->CanVoteKick(target))
        choices.push_back(
            {Language::GetTranslation({"Vote kick", "Vote kick"}), [target, name] { AskToKick(target, name); }});
    if (MultiplayerModeration::LocalCanBan())
        choices.push_back({Language::GetTranslation({"Ban", "Ban"}),
                           [target, account = player->Account(), name] { PromptBan(target, account, name); }});
    DialogUtil::ShowListSelectionDialog(LanguageKey("moderate_player", "Moderate {0}").With(EscapeRichText(name)), {},
                                        std::move(choices));
}

}  // namespace game
