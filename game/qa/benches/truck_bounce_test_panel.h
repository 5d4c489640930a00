#pragma once

#include "game/framework/ui/uxml_controller.h"

namespace game {

class TruckBounceDropTester;

// The controls and figures of the drop tester.
class TruckBounceTestPanel final : public UXMLController {
public:
    void Bind(TruckBounceDropTester& bench) { tester_ = &bench; }
    void RefreshAll();

    void OnUpdate() override;

    static void Describe(engine::Type<TruckBounceTestPanel>&);

private:
    doc::Document* ResolveDocument() override;
    doc::PanelSettings* CreatePanelSettings() override;
    void ConfigureDocument(doc::Document&) override;
    bool WireUI(doc::Element& root) override;
    void OnWired() override { RefreshAll(); }

    void ShowTest(doc::Element& panel) const;
    void ShowRun(doc::Element& panel) const;

    engine::Ref<TruckBounceDropTester> tester_;
    double nextRefresh_ = 0;
};

}  // namespace game
