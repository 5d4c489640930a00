#pragma once

#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// Cards with all game modes that a level can have: those of the game, the level's own scripts, and those of other players. A
// click on a card chooses the mode for the level.
class GameModePickerDialog final : public StoreDialog {
public:
    enum class Tab { BuiltIn, Mine, Community };

    static GameModePickerDialog& Open(GameModesData&);  // returns the open dialog if there is one

    static void Describe(engine::Type<GameModePickerDialog>&);

private:
    struct Card {
        std::string_view icon;  // the style class is "gp-icon-" followed by this
        std::string name, description;
        std::function<void()> onPick;
    };

    void Fill() override;
    void OnUnwire() override;
    int PanelSortingOrder() const override { return 32100; }

    void SelectTab(Tab);
    void Reload();
    void ShowBuiltIn();
    void ShowMine();
    engine::Task<> LoadCommunityPageAsync(int query);

    bool Matches(std::string_view name) const;
    doc::Element& AddCard(const Card&);
    void AddNewCards();
    void SetStatus(const LanguageKey&);

    void PickBuiltIn(GameModeData&);
    void PickCustom(const std::string& id);
    engine::Task<> PickCommunityAsync(std::string objectId);
    void CreateWithAi();
    void OpenReadyMade();

    engine::Ref<GameModesData> gamemodes_;
    engine::Ref<ScriptedModeData> scripted_;  // none while scripts are switched off
    Tab tab_ = Tab::BuiltIn;
    std::string nextPage_;
    int query_ = 0;  // an answer to an older one is dropped
    bool busy_ = false;
    engine::CancelSource calls_;
};

}  // namespace game
