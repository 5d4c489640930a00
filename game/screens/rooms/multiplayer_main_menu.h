#pragma once

#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/screens/rooms/session_list.h"

namespace game {

// The menu that leads into a session: find any match, host one, or choose one from the list. The room's scene then replaces
// this menu, so what it has begun goes on without it.
class MultiplayerMainMenu final : public UXMLController {
public:
    static inline std::string quickMatchRegion;  // region of the next random match; empty: the player's own

    void OnUpdate() override;
    static void Describe(engine::Type<MultiplayerMainMenu>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(110); }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;

    void ShowPage(std::string_view page);  // "ways", "host" or "join"
    void Back();
    void ShowSessions();
    engine::Task<> PollOnlineCounts();
    engine::Task<> FindRelay();
    bool ServerIsSilent() const;
    bool CanMeetOthers() const;

    void RandomMatch();
    void HostMatch();
    void JoinMatchWithCode();

    MenuKeys keys_;
    std::string page_ = "ways";
    SessionList sessions_;
    bool serverAnswers_ = false;  // whether the backend answers. It also names the relay
    std::optional<int> online_;   // how many players are online, as the backend counts them everywhere
};

}  // namespace game
