#include "game/editor/catalog/asset_activation_ui.h"

#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/scrolling.h"

using namespace engine;
using namespace engine::ui::canvas;

namespace VYRGames::RuntimeEditor {

void AssetActivationUI::OnAwake() {
    m_groupTemplate->GetObject().SetActive(false);
    m_buttonTemplate->GetObject().SetActive(false);
}

void AssetActivationUI::OnDestroy() {
    if (!m_filterableCollection) return;
    for (GroupView& group : m_groups)
        for (SpawnableAssetFilterEntry& entry : group.Entries) m_filterableCollection->Remove(entry);
}

Task<> AssetActivationUI::Build() {
    if (!m_propProvider) co_return Log::Error("Asset collection is unassigned or was unloaded.", this);
    if (m_loadingAssetsState) m_loadingAssetsState->Set(true);
    const auto* scrolling = m_groupsRoot->Get<Scrolling>(Where::Above);
    m_viewport = scrolling && scrolling->viewport ? scrolling->viewport.Get() : m_groupsRoot->Get<RectTransform>();
    m_filterableCollection = m_groupsRoot->Get<Filtering::FilterableCollection>(Where::Above);

    Props::SpawnableAssets props = co_await m_propProvider->GetProps();
    if (IsDestroyed()) co_return;

    std::vector<const SpawnableAssetGroup*> groups;
    for (const auto& prop : props)
        if (!std::ranges::count(groups, prop->m_group.Get())) groups.push_back(prop->m_group.Get());
    std::ranges::sort(groups, SpawnableAssetGroupComparer());
    for (const SpawnableAssetGroup* group : groups) {
        GroupView& section = AddSection(group);
        for (const auto& prop : props) {
            if (prop->m_group.Get() != group) continue;
            section.Entries.emplace_back(prop);
            if (m_filterableCollection) m_filterableCollection->Add(section.Entries.back());
        }
    }
    if (m_filterableCollection) m_filterableCollection->OnFiltersModified.Add(this, &AssetActivationUI::OnFiltersModified);
    RequestRefresh();
    if (m_assetsLoadedState) m_assetsLoadedState->Set(true);
}

AssetActivationUI::GroupView& AssetActivationUI::AddSection(const SpawnableAssetGroup* group) {
    GroupedContentUI& section = Instantiate(*m_groupTemplate, &m_groupsRoot->GetTransform());
    section.GetObject().SetActive(true);
    section.SetHeaderEnabled(m_useGroupRegions);
    _localizer.Set(*section.m_name, group ? group->GroupName() : SpawnableAssetGroup::DefaultGroupName());
    if (auto* grid = section.ContentRoot->Get<GridGroup>()) {
        grid->SetEnabled(false);
        m_cellSize = grid->cell, m_spacing = grid->spacing;
    }
    return m_groups.emplace_back(&section, &section.ContentRoot->GetObject().GetOrAdd<LayoutElement>());
}

// Else what is left of a long list could lie above the view.
void AssetActivationUI::OnFiltersModified() {
    RequestRefresh();
    if (auto* scrolling = m_groupsRoot->Get<Scrolling>(Where::Above))
        scrolling->StopMoving(), scrolling->SetPosition({0, 1});
}

void AssetActivationUI::OnLateUpdate() {
    if (m_groups.empty()) return;
    const float width = m_viewport->Local().width;
    if (std::exchange(m_refreshPending, false) || !Near(width, m_lastViewportWidth)) {
        m_lastViewportWidth = width;
        Relayout();
    }
    RealizeVisibleCells();
}

void AssetActivationUI::Relayout() {
    RectTransform& content = *m_groupsRoot->Get<RectTransform>();
    const Vec2 stride = m_cellSize + m_spacing;
    m_columns = stride.x > 0 ? std::max(RoundToInt((content.Local().width + m_spacing.x) / stride.x), 1) : 1;
    for (GroupView& group : m_groups) {
        Reconcile(group, 0, 0);
        group.Visible.clear();
        for (const SpawnableAssetFilterEntry& entry : group.Entries)
            if (!entry.IsHiddenByAnyFilter()) group.Visible.push_back(&entry);
        group.Sizer->least.y = group.Sizer->preferred.y = std::max(stride.y * float(Rows(group)) - m_spacing.y, 0.f);
        group.Root->GetObject().SetActive(!group.Visible.empty());
    }
    RebuildLayout(content);
}

void AssetActivationUI::RealizeVisibleCells() {
    constexpr int kSpareRows = 2;
    const std::array<Vec3, 4> view = m_viewport->Corners();
    const float stride = std::max((m_cellSize.y + m_spacing.y) * m_viewport->GetTransform().WorldScale().y, 1.f);
    for (GroupView& group : m_groups) {
        const float top = group.Root->ContentRoot->Corners()[1].y;
        const auto rowAt = [&](float y, int more) {
            return std::clamp(TruncateToInt(std::floor((top - y) / stride)) + more, 0, Rows(group));
        };
        Reconcile(group, rowAt(view[1].y, -kSpareRows) * m_columns,
                  std::min(rowAt(view[0].y, kSpareRows + 1) * m_columns, int(group.Visible.size())));
    }
}

void AssetActivationUI::Reconcile(GroupView& group, int begin, int end) {
    std::erase_if(group.Cells, [&](const auto& cell) {
        if (cell.first >= begin && cell.first < end) return false;
        cell.second->GetObject().SetActive(false);
        m_pool.push_back(cell.second);
        return true;
    });
    for (int index = begin; index < end; index++)
        if (!group.Cells.contains(index)) group.Cells[index] = &TakeButton(group, index);
}

AssetActivationButton& AssetActivationUI::TakeButton(const GroupView& group, int index) {
    if (m_pool.empty()) m_pool.push_back(&Instantiate(*m_buttonTemplate));
    AssetActivationButton& button = *m_pool.back();
    m_pool.pop_back();

    button.GetTransform().SetParent(&group.Root->ContentRoot->GetTransform(), Keep::Local);
    button.GetObject().SetActive(true);
    RectTransform& cell = *button.Get<RectTransform>();
    cell.SetAnchors({0, 1}, {0, 1});
    cell.SetPivot({0, 1});
    cell.SetSizeDelta(m_cellSize);
    cell.SetAnchored((m_cellSize + m_spacing) * Vec2{float(index % m_columns), -float(index / m_columns)});
    button.SetData(group.Visible[std::size_t(index)]->Data.Get());
    PostprocessButton(button);
    return button;
}

void AssetActivationUI::Describe(Type<AssetActivationUI>& t) {
    t.Name("VYRGames.RuntimeEditor.AssetActivationUI").Base<Behaviour>();
    t.Field("m_useGroupRegions", &AssetActivationUI::m_useGroupRegions);
    t.Field("m_groupTemplate", &AssetActivationUI::m_groupTemplate);
    t.Field("m_groupsRoot", &AssetActivationUI::m_groupsRoot);
    t.Field("m_buttonTemplate", &AssetActivationUI::m_buttonTemplate);
    t.Field("m_propProvider", &AssetActivationUI::m_propProvider);
    t.Field("m_loadingAssetsState", &AssetActivationUI::m_loadingAssetsState);
    t.Field("m_assetsLoadedState", &AssetActivationUI::m_assetsLoadedState);
}

}  // namespace VYRGames::RuntimeEditor
