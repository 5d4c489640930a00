#pragma once

#include <string>

#include "game/framework/ui/uxml_controller.h"

namespace game {

struct GoalBannerModel {
    enum class State { Active, Celebrate, Shake } state = State::Active;
    std::string body = {}, missReason = {};  // the reason only with Shake
    int index = 0, count = 0;                // `index` counts from 1
    std::string speed = {};                  // "2x"
    bool showControls = false, canReport = false;
};

// The card near the top of the screen. A press on it lets one see for 5 seconds what lies below.
class SnagwireGoalBannerManaged final : public UXMLController {
public:
    static void Show(const GoalBannerModel&);
    static void Hide();

    static void Describe(engine::Type<SnagwireGoalBannerManaged>&);

private:
    doc::Document* ResolveDocument() override;
    doc::PanelSettings* CreatePanelSettings() override;
    void ConfigureDocument(doc::Document&) override;
    bool WireUI(doc::Element& root) override;
    void OnWired() override { Refresh(); }

    void Refresh();
    void Peek();
    void ShakeAnim();
    void ConfettiBurst();

    GoalBannerModel model_;
    bool shown_ = false;
    doc::Ptr<doc::Element> card_;
    doc::Timer peek_, miss_, shake_, confetti_;
};

}  // namespace game
