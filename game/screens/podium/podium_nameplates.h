#pragma once

#include <string>
#include <vector>

#include "game/framework/ui/uxml_controller.h"

namespace game {

// Shows a card over each truck on the podium, with its place, its name, its driver and the prize.
class FreestylePodiumNameplates final : public UXMLController {
public:
    struct Card {
        int rank = 1;
        std::string truckName, driverName, reward;
        engine::Vec3 worldHead;  // the card stands on this point
    };
    static constexpr float kResultsWidth = 386;                    // units at the left that the results cover
    static bool IsUpright(float aspect) { return aspect < 1.1f; }  // the trucks stand below the results, not beside them

    static FreestylePodiumNameplates& Create(std::vector<Card>);

    void OnLateUpdate() override;
    static void Describe(engine::Type<FreestylePodiumNameplates>&);

private:
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;

    std::vector<Card> cards_;
    std::vector<doc::Ptr<doc::Element>> elements_;  // the elements of the cards
    std::vector<engine::Rect> taken_;               // parts of the screen that cards cover in this frame
};

}  // namespace game
