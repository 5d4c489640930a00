#pragma once

#include <utility>
#include <vector>

#include "game/framework/ui/panel_order.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

class DebugTool;

// All tools of testers in one list, with a search. F2 opens it, for testers only.
class SnagwireToolsBoard final : public UXMLDialog {
public:
    static void Open() { Spawn<SnagwireToolsBoard>(); }
    static void ListAnew();  // call it when the tools have changed; does nothing if no board is open
    void OnUpdate() override;
    static void Describe(engine::Type<SnagwireToolsBoard>&);

private:
    int PanelSortingOrder() const override { return PanelOrder::AboveDialogs(29700); }
    bool WireUI(doc::Element& root) override;
    void RenderList(const std::string& filter);

    doc::Ptr<doc::Element> list_;
    std::vector<std::pair<const DebugTool*, doc::Ptr<doc::Label>>> results_, titles_;
};

}  // namespace game
