#pragma once

#include <array>
#include <memory>

#include "game/framework/ui/panel_order.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/qa/reports/video_ring.h"
#include "game/qa/support/tab.h"

namespace game {

// Where players talk to the maker: help, wishes, and what became of their bug reports.
class SnagwireInboxBoard final : public UXMLDialog {
public:
    enum Page { Chat, Wishes, Bugs, ReportBug };

    static void Open(Page = Chat);
    // `comment`: text with which the player's comment begins
    static void OpenBug(std::string issueId, std::string title, const std::string& comment = {});

    void OnUpdate() override;
    static void Describe(engine::Type<SnagwireInboxBoard>&);

private:
    int PanelSortingOrder() const override { return PanelOrder::AboveDialogs(29650); }
    bool WireUI(doc::Element& root) override;
    bool OnBackRequested() override;
    void OnUnwire() override;

    void Choose(std::size_t tab);
    engine::Task<> Report(std::string text);

    Page first_ = Chat;
    std::pair<std::string, std::string> bug_;  // id and title of the bug that it opens with
    std::size_t chosen_ = 0;
    std::array<std::shared_ptr<SupportTab>, 3> tabs_;
    const SnagwireVideoRing::Pause filmStands_;
};

}  // namespace game
