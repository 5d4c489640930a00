#pragma once

#include "game/framework/ui/panel_order.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// Asks the player what kind of help they want, and opens it.
class SnagwireRequestHelpPicker final : public UXMLDialog {
public:
    static void Open() { Spawn<SnagwireRequestHelpPicker>(); }
    static void Describe(engine::Type<SnagwireRequestHelpPicker>&);

private:
    int PanelSortingOrder() const override { return PanelOrder::AboveDialogs(29000); }
    bool WireUI(doc::Element& root) override;
};

}  // namespace game
