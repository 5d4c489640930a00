#pragma once

#include <functional>

#include "game/framework/ui/uxml_controller.h"

namespace game {

// Tells the player that a tester is looking into this game from elsewhere. A tap ends that.
class SnagwireDebugChip final : public UXMLController {
public:
    static void Show(std::function<void()> disconnect);
    static void Hide();

    static void Describe(engine::Type<SnagwireDebugChip>&);

private:
    doc::Document* ResolveDocument() override;
    doc::PanelSettings* CreatePanelSettings() override;
    void ConfigureDocument(doc::Document&) override;
    bool WireUI(doc::Element& root) override;

    std::function<void()> disconnect_;
};

}  // namespace game
