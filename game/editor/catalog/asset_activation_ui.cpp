#include "game/editor/catalog/asset_activation_ui.h"

#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/scrolling.h"

using namespace engine;
using namespace engine::ui::canvas;

namespace game {

void AssetActivationUI::OnAwake() {
    groupTemplate->GetObject().SetActive(false);
    buttonTemplate->GetObject().SetActive(false);
}

void AssetActivationUI::OnDestroy() {
    if (!filterableCollection_) return;
    for (GroupView& group : groups_)
        for (SpawnableAssetFilterEntry& entry : group.entries) filterableCollection_->Remove(entry);
}

Task<> AssetActivationUI::Build() {
    if (!propProvider) co_return Log::Error("Asset collection is unassigned or was unloaded.", this);
    if (loadingAssetsState) loadingAssetsState->Set(true);
    const auto* scrolling = groupsRoot->Get<Scrolling>(Where::Above);
    viewport_ = scrolling && scrolling->viewport ? scrolling->viewport.Get() : groupsRoot->Get<RectTransform>();
    filterableCollection_ = groupsRoot->Get<FilterableCollection>(Where::Above);

    SpawnableAssets props = co_await propProvider->GetProps();
    if (IsDestroyed()) co_return;

    std::vector<const SpawnableAssetGroup*> groups;
    for (const auto& prop : props)
        if (!std::ranges::count(groups, prop->group.Get())) groups.push_back(prop->group.Get());
    std::ranges::sort(groups, SpawnableAssetGroupComparer());
    for (const SpawnableAssetGroup* group : groups) {
        GroupView& section = AddSection(group);
        for (const auto& prop : props) {
            if (prop->group.Get() != group) continue;
            section.entries.emplace_back(prop);
            if (filterableCollection_) filterableCollection_->Add(section.entries.back());
        }
    }
    if (filterableCollection_) filterableCollection_->onFiltersModified.Add(this, &AssetActivationUI::OnFiltersModified);
    RequestRefresh();
    if (assetsLoadedState) assetsLoadedState->Set(true);
}

AssetActivationUI::GroupView& AssetActivationUI::AddSection(const SpawnableAssetGroup* group) {
    GroupedContentUI& section = Instantiate(*groupTemplate, &groupsRoot->GetTransform());
    section.GetObject().SetActive(true);
    section.SetHeaderEnabled(useGroupRegions);
    localizer_.Set(*section.name, group ? group->GroupName() : SpawnableAssetGroup::DefaultGroupName());
    if (auto* grid = section.contentRoot->Get<GridGroup>()) {
        grid->SetEnabled(false);
        cellSize_ = grid->cell, spacing_ = grid->spacing;
    }
    return groups_.emplace_back(&section, &section.contentRoot->GetObject().GetOrAdd<LayoutElement>());
}

// Goes back to the top, or what is left of a long list could lie above the view.
void AssetActivationUI::OnFiltersModified() {
    RequestRefresh();
    if (auto* scrolling = groupsRoot->Get<Scrolling>(Where::Above)) scrolling->StopMoving(), scrolling->SetPosition({0, 1});
}

void AssetActivationUI::OnLateUpdate() {
    if (groups_.empty()) return;
    const float width = viewport_->Local().width;
    if (std::exchange(refreshPending_, false) || !Near(width, lastViewportWidth_)) {
        lastViewportWidth_ = width;
        Relayout();
    }
    RealizeVisibleCells();
}

void AssetActivationUI::Relayout() {
    RectTransform& content = *groupsRoot->Get<RectTransform>();
    const Vec2 stride = cellSize_ + spacing_;
    columns_ = stride.x > 0 ? std::max(RoundToInt((content.Local().width + spacing_.x) / stride.x), 1) : 1;
    for (GroupView& group : groups_) {
        Reconcile(group, 0, 0);
        group.visible.clear();
        for (const SpawnableAssetFilterEntry& entry : group.entries)
            if (!entry.IsHiddenByAnyFilter()) group.visible.push_back(&entry);
        group.sizer->least.y = group.sizer->preferred.y = std::max(stride.y * float(Rows(group)) - spacing_.y, 0.f);
        group.root->GetObject().SetActive(!group.visible.empty());
    }
    RebuildLayout(content);
}

void AssetActivationUI::RealizeVisibleCells() {
    constexpr int kSpareRows = 2;
    const std::array<Vec3, 4> view = viewport_->Corners();
    const float stride = std::max((cellSize_.y + spacing_.y) * viewport_->GetTransform().WorldScale().y, 1.f);
    for (GroupView& group : groups_) {
        const float top = group.root->contentRoot->Corners()[1].y;
        const auto rowAt = [&](float y, int more) {
            return std::clamp(TruncateToInt(std::floor((top - y) / stride)) + more, 0, Rows(group));
        };
        Reconcile(group, rowAt(view[1].y, -kSpareRows) * columns_,
                  std::min(rowAt(view[0].y, kSpareRows + 1) * columns_, int(group.visible.size())));
    }
}

void AssetActivationUI::Reconcile(GroupView& group, int begin, int end) {
    std::erase_if(group.cells, [&](const auto& cell) {
        if (cell.first >= begin && cell.first < end) return false;
        cell.second->GetObject().SetActive(false);
        pool_.push_back(cell.second);
        return true;
    });
    for (int index = begin; index < end; index++)
        if (!group.cells.contains(index)) group.cells[index] = &TakeButton(group, index);
}

AssetActivationButton& AssetActivationUI::TakeButton(const GroupView& group, int index) {
    if (pool_.empty()) pool_.push_back(&Instantiate(*buttonTemplate));
    AssetActivationButton& button = *pool_.back();
    pool_.pop_back();

    button.GetTransform().SetParent(&group.root->contentRoot->GetTransform(), Keep::Local);
    button.GetObject().SetActive(true);
    RectTransform& cell = *button.Get<RectTransform>();
    cell.SetAnchors({0, 1}, {0, 1});
    cell.SetPivot({0, 1});
    cell.SetSizeDelta(cellSize_);
    cell.SetAnchored((cellSize_ + spacing_) * Vec2{float(index % columns_), -float(index / columns_)});
    button.SetData(group.visible[std::size_t(index)]->data.Get());
    PostprocessButton(button);
    return button;
}

void AssetActivationUI::Describe(Type<AssetActivationUI>& t) {
    t.Name("VYRGames.RuntimeEditor.AssetActivationUI").Base<Behaviour>();
    t.Field("m_useGroupRegions", &AssetActivationUI::useGroupRegions);
    t.Field("m_groupTemplate", &AssetActivationUI::groupTemplate);
    t.Field("m_groupsRoot", &AssetActivationUI::groupsRoot);
    t.Field("m_buttonTemplate", &AssetActivationUI::buttonTemplate);
    t.Field("m_propProvider", &AssetActivationUI::propProvider);
    t.Field("m_loadingAssetsState", &AssetActivationUI::loadingAssetsState);
    t.Field("m_assetsLoadedState", &AssetActivationUI::assetsLoadedState);
}

}  // namespace game
