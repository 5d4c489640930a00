#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/scene/behaviour.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/screens/podium/staged_camera.h"

namespace game {

// The nameplate under the truck that is being introduced. It slides in for each.
class FreestyleEntryNameplate final : public UXMLController {
public:
    void SetTruck(std::string truckName, std::string driverName);
    static void Describe(engine::Type<FreestyleEntryNameplate>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &UIPanelSettingsFactory::CreateHud(115); }
    bool WireUI(doc::Element& root) override;
    void Show();

    std::string truckName_, driverName_;
};

// Introduces trucks before they drive: a camera looks at one after another. It destroys itself at the end.
class FreestyleEntryShowcase final : public engine::Behaviour {
public:
    struct Entry {
        engine::Ref<engine::Transform> target;
        std::string truckName, driverName;
    };
    static FreestyleEntryShowcase& Play(std::vector<Entry>, float secondsPerTruck);

    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<FreestyleEntryShowcase>&);

private:
    bool Next();

    std::vector<Entry> entries_;  // trucks that are still to be introduced, in reverse order
    float seconds_ = 0;
    double until_ = 0;
    engine::Ref<engine::Transform> shown_;
    engine::Ref<FreestyleEntryNameplate> nameplate_;
    std::optional<StagedCamera> camera_;
};

}  // namespace game
