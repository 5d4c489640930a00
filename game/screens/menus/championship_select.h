#pragma once

#include <functional>

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// The choice of one of the five championships, with what the player has won in each. It does not close itself, and the back
// key is for the caller to hear.
class ChampionshipSelectMenu final : public UXMLDialog {
public:
    // Championships count from 1.
    static ChampionshipSelectMenu& Open(int championship, std::function<void(int)> onStart, std::function<void()> onBack);

    void Next();  // this and the next function go on at the other end when there are no more
    void Previous();

    void OnUpdate() override;
    static void Describe(engine::Type<ChampionshipSelectMenu>&);

private:
    int PanelSortingOrder() const override { return 30000; }
    bool IsModal() const override { return false; }
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(PanelSortingOrder()); }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;

    void AddRow(doc::Element& rail, int position);
    void Select(int position);  // position counts from 0

    std::function<void(int)> onStart_;
    std::function<void()> onBack_;
    int selected_ = 0;
    MenuKeys keys_;
};

}  // namespace game
