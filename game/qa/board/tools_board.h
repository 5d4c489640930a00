#pragma once

#include "game/framework/ui/uxml_dialog.h"

namespace game {

// All tools of testers in one list, with a search. F2 opens it in a game that was started with --development.
class SnagwireToolsBoard final : public UXMLDialog {
public:
    static void Open() { Spawn<SnagwireToolsBoard>(); }
    static void Describe(engine::Type<SnagwireToolsBoard>&);

private:
    int PanelSortingOrder() const override { return 29700; }
    bool WireUI(doc::Element& root) override;
    void RenderList(const std::string& filter);

    doc::Ptr<doc::Element> list_;
};

}  // namespace game
