#pragma once

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/screens/rooms/level_picture.h"
#include "game/screens/rooms/others_trucks.h"
#include "game/screens/rooms/player_list.h"

namespace game {

// The screen of a waiting room: its players, the match that will be played, and the button that starts it or votes for it.
// It reads the room's state each frame, and changes it only through the room.
class MultiplayerRoomScreen final : public UXMLController {
public:
    void OnUpdate() override;
    static void Describe(engine::Type<MultiplayerRoomScreen>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(110); }
    bool WireUI(doc::Element& root) override;

    void PressStart();
    void GoBack();
    void AskLeave();
    void ShowSettings(bool);
    void ShowPlayers();
    void ShowStart();
    void MarkFirstButton();

    MenuKeys keys_;
    OthersTrucks others_;
    PlayerList players_;
    LevelPicture level_;
    std::weak_ptr<doc::Element> marked_;  // the button that this screen has marked by itself
    bool editing_ = false, waits_ = true;
};

}  // namespace game
