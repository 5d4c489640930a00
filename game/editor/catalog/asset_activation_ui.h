#pragma once

#include <deque>
#include <map>

#include "engine/core/turns.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/layout.h"
#include "game/editor/catalog/asset_activation_button.h"
#include "game/editor/catalog/grouped_content_ui.h"
#include "game/editor/catalog/spawnable_asset_collection.h"
#include "game/editor/filtering/filterable_collection.h"
#include "game/framework/localization/localizer.h"

namespace game {

// An entry of the catalogue, as filters see it.
struct SpawnableAssetFilterEntry final : FilterState, ICategoryFilterable, ISearchFilterable {
    explicit SpawnableAssetFilterEntry(engine::Ref<SpawnableAssetMetadata> data) : data(data) {}

    std::string Category() const override { return data->Category(); }
    std::string SearchableName() const override { return data->SearchableName(); }

    engine::Ref<SpawnableAssetMetadata> data;
};

// The prop picker: the catalogue in sections, in a scroll view. Only the rows that can be seen have buttons, and two more
// at each end.
class AssetActivationUI : public engine::Behaviour {
public:
    bool useGroupRegions = true;                  // sections show their headings
    engine::Ref<GroupedContentUI> groupTemplate;  // the GridGroup of its content gives the size of cells
    engine::Ref<engine::SceneObject> groupsRoot;  // what scrolls. A FilterableCollection may lie at or above it
    engine::Ref<AssetActivationButton> buttonTemplate;
    engine::Ref<SpawnableAssetCollection> propProvider;
    engine::Ref<engine::ui::canvas::Toggle> loadingAssetsState,
        assetsLoadedState;  // one is on while assets load, the other afterwards; may be missing

    void RequestRefresh() { refreshPending_ = true; }

    void OnAwake() override;
    void OnStart() override { Build().Forget(); }
    void OnEnable() override { RequestRefresh(); }
    void OnLateUpdate() override;
    void OnDestroy() override;

    static constexpr int kOrder = engine::Order::kAfterOthers;  // updated after the scroll view
    static void Describe(engine::Type<AssetActivationUI>&);

protected:
    virtual void PostprocessButton(AssetActivationButton&) {}  // called when a button has got another entry

private:
    struct GroupView {
        engine::Ref<GroupedContentUI> root;
        // as high as all rows together, though only some of them exist
        engine::Ref<engine::ui::canvas::LayoutElement> sizer;
        std::deque<SpawnableAssetFilterEntry> entries = {};
        std::vector<const SpawnableAssetFilterEntry*> visible = {};
        std::map<int, engine::Ref<AssetActivationButton>> cells = {};  // by index in `visible`
    };

    engine::Task<> Build();
    GroupView& AddSection(const SpawnableAssetGroup*);
    void OnFiltersModified();
    void Relayout();
    void RealizeVisibleCells();
    void Reconcile(GroupView&, int begin, int end);
    AssetActivationButton& TakeButton(const GroupView&, int index);
    int Rows(const GroupView& group) const { return (int(group.visible.size()) + columns_ - 1) / columns_; }

    std::deque<GroupView> groups_;
    std::vector<engine::Ref<AssetActivationButton>> pool_;
    engine::Ref<FilterableCollection> filterableCollection_;
    engine::Ref<engine::ui::canvas::RectTransform> viewport_;
    Localizer localizer_;
    engine::Vec2 cellSize_, spacing_;
    int columns_ = 1;
    float lastViewportWidth_ = 0;
    bool refreshPending_ = false;
};

}  // namespace game
