#pragma once

#include <map>
#include <vector>

#include "engine/render/texture.h"
#include "engine/ui/doc/list_view.h"
#include "game/data/records/media.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/replay/recording/replay_recording.h"

namespace game {

class ExploreList;

// The player's replays, over the main menu: the recent ones, the saved ones, those of others who play on this machine, and what
// players show around. Players watch, rename, save, share and delete theirs here, and may keep copies of others'. With a friend's code they watch the friend's replay.
class ReplayLibraryDialog final : public UXMLDialog {
public:
    static inline bool reopenOnMenu = false;  // true after a replay from the library was watched

    static void Open();
    static void OpenInProfile();  // shows the library in the profile's tab, until the player leaves that
    // Called when the main menu opens: shows the library again after a replay from it was watched. True: as it was opened from
    // the ways to play
    static bool Create();

    void OnLateUpdate() override;
    static void Describe(engine::Type<ReplayLibraryDialog>&);

private:
    using StoredReplay = GameEntities::StoredReplay;

    int PanelSortingOrder() const override { return inProfile_ ? 30001 : 1100; }
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OnUnwire() override;
    bool OnBackRequested() override;

    enum class Tab { Recent, Saved, Others, Explore };
    void SelectTab(Tab);
    void Refresh();
    doc::Ptr<doc::Element> MakeRow();
    void BindRow(doc::Element& row, int index);
    engine::Texture* Thumbnail(const StoredReplay&);
    StoredReplay ReplayOf(const doc::Element& row) const { return replays_.at(bound_.at(&row)); }

    void Watch(const ReplayRecording::Shared&);
    void WatchStored(const StoredReplay&);
    engine::Task<> WatchCodeAsync();
    void ToggleSaved(doc::Element& row);
    void Delete(doc::Element& row);  // deletes the replay at the second press; the first only asks for that
    engine::Task<> DeleteAsync(doc::Ptr<doc::Element> row, StoredReplay);
    void Disarm();
    void BeginRename(doc::Element& row);
    void CommitRename(doc::Element& row);
    void CancelRename();

    engine::Task<> RefreshViewsAsync();
    void OnLibraryChanged();

    static constexpr std::pair<Tab, const char*> kTabs[] = {
        {Tab::Recent, "tab-recent"}, {Tab::Saved, "tab-saved"}, {Tab::Others, "tab-others"}, {Tab::Explore, "tab-explore"}};

    static inline Tab tab_ = Tab::Recent;
    static inline bool inProfile_ = false;  // whether the library was last opened from the profile, so that it returns there
    std::shared_ptr<ExploreList> explore_;
    std::map<std::string, int> views_;  // how often shared replays were watched, by their ids on the server
    doc::Ptr<doc::ListView> list_;
    std::vector<StoredReplay> replays_;
    // The index of the replay in each row, since rows are reused as the list scrolls
    std::map<const doc::Element*, int> bound_;
    std::map<std::string, engine::Ref<engine::Texture>> thumbnails_;
    doc::Element *armedRow_ = nullptr, *renamingRow_ = nullptr;
    double armedAt_ = 0;  // when a deletion was first pressed, in real time
};

}  // namespace game
