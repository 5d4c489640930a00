#pragma once

#include "game/framework/qa/snagwire_runtime.h"
#include "game/framework/ui/panel_order.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/qa/reports/recent_reports.h"
#include "game/qa/reports/video_ring.h"

namespace game {

// A tester who reports twice within seconds may say more about the first one instead.
class SnagwireReportChooser final : public UXMLDialog {
public:
    using Recent = std::vector<SnagwireRecentReports::Entry>;
    static void Show(SnagwireReport pending, Recent);  // if there are no recent reports, this one is sent at once

    static std::string FirstLine(std::string_view description);  // to be used as a title
    static void Describe(engine::Type<SnagwireReportChooser>&);

private:
    int PanelSortingOrder() const override { return PanelOrder::AboveDialogs(29660); }
    bool WireUI(doc::Element& root) override;
    void OnUnwire() override;

    void AddRow(doc::Element& list, const SnagwireRecentReports::Entry&);
    void OnComment(const SnagwireRecentReports::Entry&);
    void OnFileNew();

    std::optional<SnagwireReport> pending_;  // empty: the report was sent
    Recent recent_;
    std::vector<engine::Ref<engine::Texture>> thumbs_;
    const SnagwireVideoRing::Pause filmStands_;
};

}  // namespace game
