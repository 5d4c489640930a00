#pragma once

#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// What a new game mode or mod of a level starts from: words, a template, nothing, or what another player has shared.
class NewScriptEntryDialog final : public StoreDialog {
public:
    static NewScriptEntryDialog& Open(ScriptedModeData&, std::string_view kind);  // returns the open dialog if there is one

    static void Describe(engine::Type<NewScriptEntryDialog>&);

private:
    void Fill() override;
    int PanelSortingOrder() const override { return 32100; }

    void ShowTemplates(bool shown);
    void ListTemplates();
    void Create(const std::string& resource);
    void CreateWithAi();
    void BrowseCommunity();

    engine::Ref<ScriptedModeData> data_;
    std::string kind_;
    const class ScriptTemplateCatalog* listed_ = nullptr;
    engine::Subscription templates_;
};

}  // namespace game
