#pragma once

#include "game/online/levels/community_game_mode.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// Game modes and mods that players wrote: searched, and taken into the level that is edited.
class GameModeBrowserDialog final : public StoreDialog {
public:
    using Entry = std::shared_ptr<CommunityGameMode>;

    // `kind`: CommunityGameMode::ModeKind or ModKind. The one that is open already stays as it is.
    static GameModeBrowserDialog& Open(std::string kind, std::function<void(Entry)> onApply);

    static void Describe(engine::Type<GameModeBrowserDialog>&);

private:
    enum class Tab { Recent, Popular, Mine };

    void Fill() override;
    void OnUnwire() override;
    int PanelSortingOrder() const override { return 32100; }  // above the dialog that opened it

    void ShowKind();
    void SelectKind(std::string kind);
    void SelectTab(Tab);
    void Reload();
    engine::Task<> LoadPageAsync(int query);
    void AddItem(const Entry&);
    static void ShowVisibility(doc::Element& item, bool isPublic);
    engine::Task<> SetPublicAsync(Entry, std::shared_ptr<doc::Element> item, bool isPublic);
    engine::Task<> ApplyAsync(Entry);
    engine::Task<> ReportAsync(Entry, std::shared_ptr<doc::Element> item);
    void SetStatus(const LanguageKey&);

    std::function<void(Entry)> onApply_;
    std::string kind_ = CommunityGameMode::ModeKind, searched_, nextPage_;
    Tab tab_ = Tab::Recent;
    int query_ = 0;  // number of the latest query; answers to older ones are dropped
    bool busy_ = false;
    engine::CancelSource calls_;
};

}  // namespace game
