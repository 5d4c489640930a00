#pragma once

#include <map>
#include <optional>
#include <vector>

#include "engine/core/event.h"
#include "engine/render/texture.h"
#include "game/framework/platform/games_service.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// Lets the player choose one of their saved games. Each has a page with its picture and date.
class LoadSavedDataUI final : public UXMLDialog {
public:
    using Choice = std::optional<CloudSaveMetadata>;

    static void LoadData();                 // the player chooses one, and the career goes on from there, in the main menu
    static engine::Task<> LoadDataAsync();  // does the same, and also ends when the player closes the list

    static engine::Task<Choice> ShowSelectSaveAsync();  // nothing: the player has chosen none

    static void Describe(engine::Type<LoadSavedDataUI>&);

private:
    int PanelSortingOrder() const override { return 30500; }  // over the profile
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(PanelSortingOrder()); }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;

    engine::Task<> ListSaves();
    void Page(int step);
    void Display();
    void ShowBusy(bool);
    engine::Texture* Thumbnail(const CloudSaveMetadata&);
    const CloudSaveMetadata& Current() const { return saves_[std::size_t(currentIndex_)]; }

    void AskToDelete();
    engine::Task<> DeleteCurrentSave();
    engine::Task<> DownloadAndShareCurrentSave();

    std::vector<CloudSaveMetadata> saves_;  // the player's own first, and the oldest of them before all
    int currentIndex_ = 0;
    std::map<std::string, engine::Ref<engine::Texture>> thumbnailCache_;
    engine::Task<> work_;
};

}  // namespace game
