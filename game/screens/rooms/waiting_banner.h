#pragma once

#include <set>
#include <string>

#include "engine/core/task.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/multiplayer/finding/session_directory.h"

namespace game {

// On the main menu's page PLAY: somebody waits for a random match not far away, and one tap leads there. It asks the backend
// now and then, and tells of each session once.
class MatchmakingWaitingBanner final : public UXMLController {
public:
    void OnUpdate() override;
    static void Describe(engine::Type<MatchmakingWaitingBanner>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(112); }
    bool WireUI(doc::Element& root) override;

    engine::Task<> Poll();
    void Evaluate(std::vector<SessionDirectory::Listing> waiting);
    void SetShown(bool);
    void Dismiss();
    void JoinWaitingPlayers();

    // Static, so that opening the menu again neither asks the server earlier nor repeats a message.
    static inline std::set<std::string> announced_;
    static inline double nextPollAt_ = 0, quietUntil_ = 0;  // when it asks next, and until when it keeps quiet, in real time

    std::string targetRegion_;
    double hideAt_ = 0;
    bool shown_ = false;
};

}  // namespace game
