#include "game/screens/rooms/moderation_overlay.h"

#include "engine/assets/assets.h"
#include "engine/net/session/session.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/focus.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/pastimes.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/moderation/moderation.h"
#include "game/multiplayer/moderation/moderation_client.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/screens/rooms/moderation_menu.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Overlay = MultiplayerModerationOverlay;

void Overlay::Open() { Spawn<Overlay>().SetUp(MultiplayerServerOwner::ResolveOwnerObjectId(), true); }
void Overlay::OpenMyBans() { Spawn<Overlay>().SetUp(FusionUtility::LocalObjectId(), false); }

bool Overlay::HasAnythingToModerate() {
    const MultiplayerModeration* const moderation = MultiplayerModeration::instance.Get();
    return moderation && (moderation->CanVoteKick() || MultiplayerModeration::LocalCanBan());
}

bool Overlay::WireUI(doc::Element& root) {
    if (!root.Find("mod-players") || !root.Find("mod-banned")) return false;
    LocalizeTree(root);
    WireClick(root.Find<doc::Button>("mod-close"), [this] { SoundManager::Play("TAP"), Close(); });
    WireClick(root.Find<doc::Button>("tab-players"), [this] { SoundManager::Play("TAP"), Select(Tab::Players); });
    WireClick(root.Find<doc::Button>("tab-banned"), [this] { SoundManager::Play("TAP"), Select(Tab::Banned); });
    return true;
}

void Overlay::SetUp(std::string ownerObjectId, bool withPlayers) {
    ownerObjectId_ = std::move(ownerObjectId);
    withPlayers_ = withPlayers;
    const auto show = [this, withPlayers] {
        ShowElement(*Root(), "tab-players", withPlayers);
        Select(withPlayers ? Tab::Players : Tab::Banned);
    };
    if (IsWired()) return show();
    wiredCall_ = show;
}

void Overlay::OnWired() {
    UXMLDialog::OnWired();
    Pastimes::Add(*this);
    if (wiredCall_) std::exchange(wiredCall_, {})();
}

// The list closes when the session ends, and loses players who have left.
void Overlay::OnUpdate() {
    UXMLDialog::OnUpdate();
    if (!IsWired() || IsClosing() || !withPlayers_) return;
    if (!MultiplayerModeration::instance) return Close();
    if (tab_ == Tab::Players && !(here_ == WhoIsHere())) FillPlayers();
}

void Overlay::Select(Tab tab) {
    tab_ = tab;
    for (const auto& [name, list, is] :
         {std::tuple("tab-players", "mod-players", Tab::Players), {"tab-banned", "mod-banned", Tab::Banned}}) {
        Root()->Find(name)->Class("mod-tab--active", tab == is);
        ShowElement(*Root(), list, tab == is);
    }
    Root()->Find(tab == Tab::Players ? "tab-players" : "tab-banned")->Focus();
    tab == Tab::Players ? FillPlayers() : FillBanned().Forget();
}

// ---- Rows

doc::Element& Overlay::AddRow(std::string_view list, std::string_view main, std::string_view sub) {
    const auto row = Root()->Find(list)->AddNew();
    Assets::Load<doc::Markup>("UI/BuildAdminRow")->CloneInto(*row);
    LocalizeTree(*row);
    for (const char* label : {"row-main", "row-sub"}) row->Find<doc::Label>(label)->SetMarkup(false);  // strangers' texts
    WriteText(*row, "row-main", main);
    WriteText(*row, "row-sub", sub);
    return *row;
}

void Overlay::AddAction(doc::Element& row, std::string_view name, const LanguageKey& label, std::function<void()> call) {
    const auto button = row.Find<doc::Button>(name);
    ShowElement(row, name, true);
    button->Set(Language::GetTranslation(label));
    WireClick(button, [call = std::move(call)] { SoundManager::Play("TAP"), call(); });
}

void Overlay::ShowEmpty(Tab tab, bool empty) {
    if (tab == tab_) ShowElement(*Root(), "mod-empty", empty);
}

// ---- Players

List<PlayerRef> Overlay::WhoIsHere() {
    List<PlayerRef> here = NetworkPlayer::Others();
    const NetworkSession* const session = FusionUtility::Runner();
    here.push_back(session ? session->Master() : PlayerRef());
    return here;
}

void Overlay::FillPlayers() {
    here_ = WhoIsHere();
    Root()->Find("mod-players")->Clear();
    const Ref<MultiplayerModeration> moderation = MultiplayerModeration::instance;
    const List<PlayerRef> others = NetworkPlayer::Others();
    for (const PlayerRef target : others) {
        const NetworkPlayer* const player = NetworkPlayer::GetPlayer(target);
        const std::string name = NetworkEntity::DisplayNameOr(player, "Player");
        const bool leads = target == here_.back();
        doc::Element& row = AddRow("mod-players", name, leads ? Language::GetTranslation({"mp_player_host", "HOST"}) : "");
        const bool hasVoted = votedOut_.contains(target);
        if (moderation && moderation->CanVoteKick(target))
            AddAction(row, "row-kick", hasVoted ? LanguageKey("Voted", "Voted") : LanguageKey("Vote kick", "Vote kick"),
                      [self = Ref(this), target, name] {
                          MultiplayerModerationMenu::AskToKick(target, name, [self, target] {
                              if (!self) return;
                              self->votedOut_.insert(target);
                              self->here_ = {};  // the next frame shows the list anew
                          });
                      });
        row.Find<doc::Button>("row-kick")->Enable(!hasVoted);
        if (moderation && MultiplayerModeration::LocalCanBan())
            AddAction(row, "row-ban", {"Ban", "Ban"}, [target, account = player->Account(), name] {
                MultiplayerModerationMenu::PromptBan(target, account, name);
            });
    }
    ShowEmpty(Tab::Players, others.empty());
    if (!HasUsableFocus(*Root())) Root()->Find("tab-players")->Focus();
}

// ---- Bans

static std::string DescribeBan(const MPBanInfo& ban) {
    const std::string until = Language::GetTranslation(
        ban.expiresInMinutes < 1 ? LanguageKey("Permanent", "Permanent")
                                 : LanguageKey("ban_expires", "Expires in {0} min").With(ban.expiresInMinutes));
    const std::string reason = OnlineChat::Passed(ban.reason);
    return reason.empty() ? until : Language::Joined({reason, " · ", until});
}

Task<> Overlay::FillBanned() {
    Root()->Find("mod-banned")->Clear();
    if (ownerObjectId_.empty()) co_return ShowEmpty(Tab::Banned, true);
    const Ref<Overlay> self = this;
    const auto bans = co_await MultiplayerModerationClient::ListBansAsync(ownerObjectId_);
    if (!self || !IsWired()) co_return;
    Root()->Find("mod-banned")->Clear();
    for (const MPBanInfo& ban : bans.value_or(std::vector<MPBanInfo>()))
        AddAction(AddRow("mod-banned", ban.username.empty() ? "Player" : NetworkEntity::DisplayName(ban.username),
                         DescribeBan(ban)),
                  "row-resolve", {"Unban", "Unban"}, [this, id = ban.userObjectId] { Unban(id).Forget(); });
    ShowEmpty(Tab::Banned, !bans || bans->empty());
    if (tab_ == Tab::Banned && !HasUsableFocus(*Root())) Root()->Find("tab-banned")->Focus();
}

Task<> Overlay::Unban(std::string userObjectId) {
    const Ref<Overlay> self = this;
    const bool lifted = co_await MultiplayerModerationClient::UnbanAsync(ownerObjectId_, userObjectId);
    if (!self || !IsWired()) co_return;
    if (lifted && MultiplayerModeration::instance) MultiplayerModeration::instance->HostClearBan(userObjectId);
    if (tab_ == Tab::Banned) co_await FillBanned();
}

void Overlay::Describe(Type<Overlay>& t) { t.Name("MultiplayerModerationOverlay").Base<UXMLDialog>(); }

}  // namespace game
