#pragma once

#include <deque>
#include <map>

#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/layout.h"
#include "game/editor/catalog/asset_activation_button.h"
#include "game/editor/catalog/grouped_content_ui.h"
#include "game/editor/catalog/spawnable_asset_collection.h"
#include "game/editor/filtering/filterable_collection.h"
#include "game/framework/localization/localizer.h"

namespace VYRGames::RuntimeEditor {

// An entry of the catalogue, as filters see it.
struct SpawnableAssetFilterEntry final : Filtering::FilterState,
                                         Filtering::ICategoryFilterable,
                                         Filtering::ISearchFilterable {
    explicit SpawnableAssetFilterEntry(engine::Ref<SpawnableAssetMetadata> data) : Data(data) {}

    std::string Category() const override { return Data->Category(); }
    std::string SearchableName() const override { return Data->SearchableName(); }

    engine::Ref<SpawnableAssetMetadata> Data;
};

// The prop picker: the catalogue in sections, in a scroll view. Only the rows that can be seen have buttons, and two more
// at each end.
class AssetActivationUI : public engine::Behaviour {
public:
    bool m_useGroupRegions = true;                  // sections show their headings
    engine::Ref<GroupedContentUI> m_groupTemplate;  // the GridGroup of its content gives the size of cells
    engine::Ref<engine::SceneObject> m_groupsRoot;  // what scrolls. A FilterableCollection may lie at or above it
    engine::Ref<AssetActivationButton> m_buttonTemplate;
    engine::Ref<Props::SpawnableAssetCollection> m_propProvider;
    engine::Ref<engine::ui::canvas::Toggle> m_loadingAssetsState,
        m_assetsLoadedState;  // switched on in turn; may be missing

    void RequestRefresh() { m_refreshPending = true; }

    void OnAwake() override;
    void OnStart() override { Build().Forget(); }
    void OnEnable() override { RequestRefresh(); }
    void OnLateUpdate() override;
    void OnDestroy() override;

    static constexpr int kOrder = 1;  // after the scroll view has moved
    static void Describe(engine::Type<AssetActivationUI>&);

protected:
    virtual void PostprocessButton(AssetActivationButton&) {}  // it has another entry

private:
    struct GroupView {
        engine::Ref<GroupedContentUI> Root;
        engine::Ref<engine::ui::canvas::LayoutElement> Sizer;  // keeps the room of all rows
        std::deque<SpawnableAssetFilterEntry> Entries = {};
        std::vector<const SpawnableAssetFilterEntry*> Visible = {};
        std::map<int, engine::Ref<AssetActivationButton>> Cells = {};  // by index in Visible
    };

    engine::Task<> Build();
    GroupView& AddSection(const SpawnableAssetGroup*);
    void OnFiltersModified();
    void Relayout();
    void RealizeVisibleCells();
    void Reconcile(GroupView&, int begin, int end);
    AssetActivationButton& TakeButton(const GroupView&, int index);
    int Rows(const GroupView& group) const { return (int(group.Visible.size()) + m_columns - 1) / m_columns; }

    std::deque<GroupView> m_groups;
    std::vector<engine::Ref<AssetActivationButton>> m_pool;
    engine::Ref<Filtering::FilterableCollection> m_filterableCollection;
    engine::Ref<engine::ui::canvas::RectTransform> m_viewport;
    Localizer _localizer;
    engine::Vec2 m_cellSize, m_spacing;
    int m_columns = 1;
    float m_lastViewportWidth = 0;
    bool m_refreshPending = false;
};

}  // namespace VYRGames::RuntimeEditor
