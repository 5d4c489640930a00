#pragma once

#include "game/online/levels/community_level_prop.h"
#include "game/screens/levels/content_grid.h"

namespace game {

using PackChosen = std::function<void(CommunityLevelProp::Held)>;

// Lists the signed-in player's packs of props. It closes when one is chosen.
class PropBrowserController final : public StoreDialog {
public:
    static void Create(PackChosen);

    void OnUpdate() override;
    static void Describe(engine::Type<PropBrowserController>&);

private:
    void Fill() override;
    void ResetQuery();
    void HandleContentClicked(const Content&);

    PackChosen selectionCallback_;
    std::optional<ContentGrid> browser_;
    doc::Timer typingPause_;
};

// Shows one pack, which can be imported, also under a new name, or deleted.
class PropPreviewDialog final : public StoreDialog {
public:
    static void Create(CommunityLevelProp::Held, PackChosen onImport, std::function<void()> onDeleted);

    static void Describe(engine::Type<PropPreviewDialog>&);

private:
    void Fill() override;
    int PanelSortingOrder() const override { return 32100; }
    engine::Task<> OnImportClicked();
    engine::Task<> OnDeleteClicked();

    CommunityLevelProp::Held prop_;
    PackChosen onImport_;
    std::function<void()> onDeleted_;
    ShownPicture picture_;
};

}  // namespace game
