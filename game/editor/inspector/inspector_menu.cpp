#include "game/editor/inspector/inspector_menu.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "engine/core/log.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/layout.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/controls/inspector_control.h"
#include "game/editor/inspector/inspector_helper.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

static List<InspectorControl*> RowsOf(const GroupedContentUI& section) {
    return section.GetAll<InspectorControl>(Where::Below, Inactive::Include);
}

static LanguageKey TitleOf(IInspectable& item) {
    const TypeRecord& type = RecordOf(item);
    if (const auto* fixed = type.Mark<InspectableGroupingAttribute>()) return LanguageKey::FromData(fixed->key);
    const auto* const dynamic = type.Mark<InspectableGroupingDynamicAttribute>();
    const Member* const method = dynamic ? InspectorHelper::GetMethod(type, dynamic->methodName) : nullptr;
    if (!method) return {};
    if (const Value title = method->Get(item); title.As<LanguageKey>()) return *title.As<LanguageKey>();
    Log::Error(
        fmt::format("Type {} has InspectableGroupingDynamicAttribute but the specified method does not return LanguageKey.",
                    type.Name()));
    return {};
}

InspectorMenu::ControlKey InspectorMenu::ControlKey::Of(IInspectable& item) {
    const auto* const order = RecordOf(item).Mark<InspectorOrderAttribute>();
    return {order ? order->order : 0, item.DataGuid(), TitleOf(item), &RecordOf(item)};
}

// ---- What is inspected

void InspectorMenu::OnAwake() {
    if (globalSettingsTag.empty()) return Selection::OnSelectionChanged.Add(this, &InspectorMenu::EvaluateSelectedObjects);
    GlobalProperties::OnRegistered.Add(this, &InspectorMenu::OnGlobalTargetRegistered);
    GlobalProperties::OnUnregistered.Add(this, &InspectorMenu::OnGlobalTargetUnregistered);
    const List<IInspectable*> known = GlobalProperties::Under(globalSettingsTag);
    MultiRegister(std::vector<Ref<IInspectable>>(known.begin(), known.end()), {});
}

void InspectorMenu::OnEnable() {
    if (globalSettingsTag.empty()) EvaluateSelectedObjects();
}

void InspectorMenu::OnLateUpdate() {
    std::vector<Ref<IInspectable>> destroyed;
    for (const auto& [item, section] : registered_)
        if (!item) destroyed.push_back(item);
    if (!destroyed.empty()) MultiRegister({}, destroyed);
}

// Rows show the value of the object that was selected first.
void InspectorMenu::EvaluateSelectedObjects() {
    if (!ActiveAndEnabled()) return;
    std::set<Ref<IInspectable>> selected;
    std::vector<Ref<IInspectable>> added, removed;
    for (const Ref<SceneObject>& object : Selection::Selected()) {
        if (!object) continue;
        for (IInspectable* item : object->GetAll<IInspectable>()) {
            selected.insert(item);
            if (!registered_.contains(item)) added.push_back(item);
        }
    }
    for (const auto& [item, section] : registered_)
        if (!selected.contains(item)) removed.push_back(item);
    MultiRegister(added, removed);
}

void InspectorMenu::OnGlobalTargetRegistered(IInspectable& item, std::string_view tag) {
    if (tag == globalSettingsTag) MultiRegister(std::array{Ref(&item)}, {});
}

void InspectorMenu::OnGlobalTargetUnregistered(IInspectable& item, std::string_view tag) {
    if (tag == globalSettingsTag) MultiRegister({}, std::array{Ref(&item)});
}

void InspectorMenu::MultiRegister(Items toRegister, Items toUnregister) {
    onBeforeInspectedObjectsChanged.Raise();
    for (const Ref<IInspectable>& item : toUnregister) Unregister(item);
    for (const Ref<IInspectable>& item : toRegister)
        if (item) Register(*item);
    onInspectedObjectsChanged.Raise();
}

// A component whose rows fail must not cost the others theirs, nor break off a change of the selection.
void InspectorMenu::Register(IInspectable& item) {
    GroupedContentUI& section = SectionFor(ControlKey::Of(item));
    registered_[&item] = &section;
    try {
        item.CreateControlsUI(section.contentRoot->GetObject());
    } catch (...) {
        Log::Exception(std::current_exception(), &item);
    }
    RemoveIfUnused(&section);
}

void InspectorMenu::Unregister(const Ref<IInspectable>& item) {
    const auto known = registered_.extract(item);
    if (!known || !known.mapped()) return;
    for (InspectorControl* row : RowsOf(*known.mapped())) row->UnregisterTarget(item);
    RemoveIfUnused(known.mapped());
}

// ---- Sections

GroupedContentUI& InspectorMenu::SectionFor(const ControlKey& key) {
    std::erase_if(sections_, [](const Section& section) { return !section.ui; });
    const auto place = std::ranges::find_if(sections_, [&](const Section& section) { return !(section.key < key); });
    if (place != sections_.end() && place->key == key) return *place->ui;

    const int index = int(place - sections_.begin());
    GroupedContentUI& ui = Instantiate(*groupTemplate, &content->GetTransform());
    sections_.insert(place, {key, &ui});
    for (const Section& section : sections_)
        section.ui->GetTransform().SetSiblingIndex(int(content->GetTransform().Children().size()));
    ui.SetName(key.dataGuid);
    ui.SetHeaderEnabled(!groupTabMode && key.displayName.HasKey());
    InspectorControl::Localize(ui.name.Get(), key.displayName);
    ui.GetObject().SetActive(!groupTabMode);
    if (groupTabMode && key.displayName.Key() == currentTab) ShowTab(index);
    else if (index <= currentModeIndex_ && sections_.size() > 1) currentModeIndex_++;
    return ui;
}

void InspectorMenu::RemoveIfUnused(Ref<GroupedContentUI> section) {
    const auto isUsed = [](const InspectorControl* row) {
        return !row->ActiveTargets().empty() || !row->InactiveTargets().empty();
    };
    if (!section || std::ranges::any_of(RowsOf(*section), isUsed)) return;
    std::erase_if(sections_, [&](const Section& known) { return known.ui == section; });
    DestroyNow(&section->GetObject());
}

void InspectorMenu::OnTabSwitch(bool isNext) { ShowTab(currentModeIndex_ + (isNext ? 1 : -1)); }

void InspectorMenu::ShowTab(int index) {
    if (sections_.empty()) return Log::Info("The control map is empty.");
    const int count = int(sections_.size());
    currentModeIndex_ = (index % count + count) % count;
    for (int i = 0; i < count; i++) sections_[i].ui->GetObject().SetActive(i == currentModeIndex_);
    onModeTabChanged.Raise(sections_[currentModeIndex_].key.displayName);
}

void InspectorMenu::Describe(Type<InspectorMenu>& t) {
    t.Name("InspectorMenu").Base<Behaviour>();
    t.Field("m_globalSettingsTag", &InspectorMenu::globalSettingsTag);
    t.Field("m_groupTabMode", &InspectorMenu::groupTabMode);
    t.Field("m_currentTab", &InspectorMenu::currentTab);
    t.Field("m_content", &InspectorMenu::content);
    t.Field("m_groupTemplate", &InspectorMenu::groupTemplate);
    t.Field("m_onBeforeInspectedObjectsChanged", &InspectorMenu::onBeforeInspectedObjectsChanged);
    t.Field("m_onInspectedObjectsChanged", &InspectorMenu::onInspectedObjectsChanged);
    t.Method("OnTabSwitch", &InspectorMenu::OnTabSwitch);
}

}  // namespace game
