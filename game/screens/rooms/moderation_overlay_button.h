#pragma once

#include "game/framework/ui/uxml_controller.h"

namespace game {

// Opens the list of players from a match, by mouse, key or pad. It shows itself only while there is something to moderate.
// In a room, the room's own screen has such a button.
class ModerationOverlayButton final : public UXMLController {
public:
    void OnUpdate() override;
    static void Describe(engine::Type<ModerationOverlayButton>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &UIPanelSettingsFactory::CreateHud(100); }
    bool WireUI(doc::Element& root) override;
};

}  // namespace game
