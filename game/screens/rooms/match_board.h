#pragma once

#include <string>
#include <vector>

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// Who leads a match: a short list while it is driven, and the whole screen at its end.
class MultiplayerMatchBoard final : public UXMLController {
public:
    struct Row {
        std::string name;
        int score = 0, prize = 0;
        bool isLocal = false, isHere = true;

        bool operator==(const Row&) const = default;
    };

    std::function<void()> onContinue, onLeave;  // at the end

    void ShowRanking(std::vector<Row>);  // the best first
    void ShowNote(std::string);          // "Watching Anna"; empty: none
    void ShowResults(int earned, int secondsLeft, bool canContinue);
    void ShowBesidePodium();  // the results leave room for that
    struct Best {
        std::string name;  // empty: nobody, or several
        float value = 0;
    };
    void ShowStats(const Best& longestJump, const Best& highestJump, const Best& multiplier);
    void SetVisible(bool);

    void OnUpdate() override;
    static void Describe(engine::Type<MultiplayerMatchBoard>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(90); }
    bool WireUI(doc::Element& root) override;
    void Fill();
    void ShowPing();

    MenuKeys keys_;
    std::vector<Row> rows_;
    std::string note_;
    double nextPing_ = 0;
    bool changed_ = true, results_ = false, visible_ = true;
};

}  // namespace game
