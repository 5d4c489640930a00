#pragma once

#include <functional>
#include <string>

#include "game/framework/ui/uxml_dialog.h"

namespace game {

// A way back over all dialogs, for screens that have none. It outlives scenes, and goes with its first press or its object.
class FloatingBackButton final : public UXMLDialog {
public:
    static FloatingBackButton& Show(std::string label, std::function<void()> onBack);
    static void Describe(engine::Type<FloatingBackButton>&);

private:
    int PanelSortingOrder() const override { return 32200; }
    bool WireUI(doc::Element& root) override;
    bool OnBackRequested() override;
    void Consume();

    std::string label_;
    std::function<void()> onBack_;
    bool consumed_ = false;
};

}  // namespace game
