#pragma once

#include "game/framework/ui/uxml_dialog.h"

namespace game {

// Asks what kind of help the player wants, and takes them there.
class SnagwireRequestHelpPicker final : public UXMLDialog {
public:
    static void Open() { Spawn<SnagwireRequestHelpPicker>(); }
    static void Describe(engine::Type<SnagwireRequestHelpPicker>&);

private:
    int PanelSortingOrder() const override { return 29000; }
    bool WireUI(doc::Element& root) override;
};

}  // namespace game
