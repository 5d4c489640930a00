#include "game/screens/rooms/player_list.h"

#include "engine/net/session/session.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/localization/language.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/screens/levels/level_views.h"
#include "game/screens/rooms/others_trucks.h"

using namespace engine;

namespace game {

static std::string TagOf(PlayerRef player) {
    const MultiplayerRoomManager& room = *MultiplayerRoomManager::current;
    if (const auto* const matchmaking = dynamic_cast<const MultiplayerMatchmakingManager*>(&room))
        return matchmaking->HasVoted(player) ? Language::GetTranslation({"mp_player_voted", "VOTED"}) : "";
    return room.Network()->StateAuthority() == player ? Language::GetTranslation({"mp_player_host", "HOST"}) : "";
}

// Rows stay as long as their players do, so that the keys keep their place.
void PlayerList::Show(doc::Element& list) {
    const NetworkSession& session = MultiplayerRoomManager::current->Network()->Session();
    std::erase_if(rows_, [](const Row& row) {
        const bool isGone = !NetworkPlayer::GetPlayer(row.player);
        if (isGone) row.button->Remove();
        return isGone;
    });
    for (const NetworkPlayer* player : NetworkEntity::Players()) {
        const PlayerRef who = player->InputAuth();
        auto row = std::ranges::find(rows_, who, &Row::player);
        if (row == rows_.end()) {
            row = rows_.insert(rows_.end(), {who, "", "", list.AddNew<doc::Button>()});
            row->button->SetClasses("player");
            row->button->SetMarkup(false);  // a player's own text
            row->button->focusable = who != session.Local();
            row->button->Class("own", who == session.Local());
            AddLabel(*row->button, "", "caption player-tag");
            row->button->clicked.Add([who] { OthersTrucks::InspectOf(who); }).Forget();
        }
        const std::string name = NetworkEntity::DisplayNameOr(player, "Player"), tag = TagOf(who);
        if (name != std::exchange(row->name, name)) row->button->Set(name);
        if (tag != std::exchange(row->tag, tag)) row->button->Find<doc::Label>("", "player-tag")->Set(tag);
        row->button->Class("tagged", !tag.empty());
        row->button->Class("absent", session.IsAbsent(who));
    }
}

}  // namespace game
