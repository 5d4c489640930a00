#pragma once

#include <map>

#include "game/driving/failures/truck_failure.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// For testers, in a development build: F5 opens buttons that break the player's truck in every way, and repair it.
class DamageDebugPanel final : public UXMLController {
public:
    static DamageDebugPanel& Ensure();  // gives the one panel, and makes it if need be. It stays when scenes change

    void OnUpdate() override;

    static void Describe(engine::Type<DamageDebugPanel>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &UIPanelSettingsFactory::Create(32760); }
    doc::Document* ResolveDocument() override;
    void ConfigureDocument(doc::Document&) override;
    bool WireUI(doc::Element& root) override;

    void SetOpen(bool);
    void FireNext(TruckFailureId, int stage, int pointCount);
    void Repair();

    doc::Ptr<doc::Element> panel_;
    doc::Ptr<doc::Label> modeLabel_;
    // the point that a button breaks next, by kind and stage
    std::map<std::pair<TruckFailureId, int>, int> nextPointByButton_;
    bool open_ = false;
};

}  // namespace game
