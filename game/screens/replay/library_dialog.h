#pragma once

#include <map>
#include <vector>

#include "engine/render/texture.h"
#include "engine/ui/doc/list_view.h"
#include "game/data/records/media.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// The player's replays, over the main menu: the recent ones, and those he has saved. He watches, renames, saves and deletes.
class ReplayLibraryDialog final : public UXMLDialog {
public:
    static inline bool reopenOnMenu = false;  // a replay from here has been watched

    static void Open();
    static void Create();  // when the main menu opens: comes back, if it is to

    void OnLateUpdate() override;
    static void Describe(engine::Type<ReplayLibraryDialog>&);

private:
    using StoredReplay = GameEntities::StoredReplay;

    int PanelSortingOrder() const override { return 1100; }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    bool OnBackRequested() override;

    void SelectTab(bool saved);
    void Refresh();
    doc::Ptr<doc::Element> MakeRow();
    void BindRow(doc::Element& row, int index);
    engine::Texture* Thumbnail(const StoredReplay&);
    StoredReplay ReplayOf(const doc::Element& row) const { return replays_.at(bound_.at(&row)); }

    void WatchStored(const StoredReplay&);
    void ToggleSaved(doc::Element& row);
    void Delete(doc::Element& row);  // the first press only arms it
    void Disarm();
    void BeginRename(doc::Element& row);
    void CommitRename(doc::Element& row);
    void CancelRename();

    static inline bool showSaved_ = false;
    doc::Ptr<doc::ListView> list_;
    std::vector<StoredReplay> replays_;
    std::map<const doc::Element*, int> bound_;  // rows are used again as the list scrolls
    std::map<std::string, engine::Ref<engine::Texture>> thumbnails_;
    doc::Element *armedRow_ = nullptr, *renamingRow_ = nullptr;
};

}  // namespace game
