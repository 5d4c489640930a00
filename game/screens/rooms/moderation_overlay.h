#pragma once

#include <functional>
#include <set>
#include <string>

#include "engine/core/list.h"
#include "engine/net/session/ids.h"
#include "game/framework/localization/language_key.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

struct MPBanInfo;

// Lists the players who are here, with a vote to kick each, and those who are banned. If the player isn't allowed to do
// something, there is no button for it.
class MultiplayerModerationOverlay final : public UXMLDialog {
public:
    static void Open();        // opens the list for the session that the player is in
    static void OpenMyBans();  // lists only those whom the player's own account has banned from its sessions

    static bool HasAnythingToModerate();  // false: there is no use in opening the list

    void OnUpdate() override;
    static void Describe(engine::Type<MultiplayerModerationOverlay>&);

private:
    enum class Tab { Players, Banned };

    int PanelSortingOrder() const override { return 31000; }
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(PanelSortingOrder()); }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;

    void SetUp(std::string ownerObjectId, bool withPlayers);
    static engine::List<engine::PlayerRef> WhoIsHere();
    void Select(Tab);
    void FillPlayers();
    engine::Task<> FillBanned();
    engine::Task<> Unban(std::string userObjectId);
    void ShowEmpty(Tab, bool empty);
    doc::Element& AddRow(std::string_view list, std::string_view main, std::string_view sub);
    void AddAction(doc::Element& row, std::string_view button, const LanguageKey& label, std::function<void()> call);

    std::function<void()> wiredCall_;  // runs when the document has loaded
    std::string ownerObjectId_;        // the account that has banned the listed players
    Tab tab_ = Tab::Players;
    engine::List<engine::PlayerRef> here_;  // who is listed, the session's leader last
    std::set<engine::PlayerRef> votedOut_;  // players whom this player has voted to kick, from this panel
    bool withPlayers_ = false;
};

}  // namespace game
