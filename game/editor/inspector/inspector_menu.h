#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "engine/scene/wired_event.h"
#include "game/editor/catalog/grouped_content_ui.h"
#include "game/editor/inspector/global_properties.h"
#include "game/framework/localization/language_key.h"

namespace game {

// A panel of sections, one for each kind of data component. Without a tag it shows those of the selected objects; with one,
// all that are registered under it.
class InspectorMenu final : public engine::Behaviour {
public:
    using Items = std::span<const engine::Ref<IInspectable>>;

    std::string globalSettingsTag;
    bool groupTabMode = false;  // true: only one section is shown, and tabs choose it
    std::string currentTab;     // the language key of the title of the tab that is open first
    engine::Ref<canvas::RectTransform> content;
    engine::Ref<GroupedContentUI> groupTemplate;

    engine::Event<const LanguageKey&> onModeTabChanged;
    engine::WiredEvent<> onBeforeInspectedObjectsChanged, onInspectedObjectsChanged;

    bool IsEmpty() const { return sections_.empty(); }
    void OnTabSwitch(bool isNext);  // begins again after the last tab
    void ShowTab(int index);        // `index`: in the order of the sections

    void OnAwake() override;
    void OnEnable() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<InspectorMenu>&);

private:
    // Components with equal keys share a section, and within it their rows.
    struct ControlKey {
        int order;
        std::string dataGuid;
        LanguageKey displayName;
        const engine::TypeRecord* type;

        static ControlKey Of(IInspectable&);
        auto operator<=>(const ControlKey&) const = default;
    };
    struct Section {
        ControlKey key;
        engine::Ref<GroupedContentUI> ui;
    };

    void EvaluateSelectedObjects();
    void OnGlobalTargetRegistered(IInspectable&, std::string_view tag);
    void OnGlobalTargetUnregistered(IInspectable&, std::string_view tag);

    void MultiRegister(Items toRegister, Items toUnregister);
    void Register(IInspectable&);
    void Unregister(const engine::Ref<IInspectable>&);
    GroupedContentUI& SectionFor(const ControlKey&);
    void RemoveIfUnused(engine::Ref<GroupedContentUI>);

    std::vector<Section> sections_;  // in the order in which they are shown
    std::map<engine::Ref<IInspectable>, engine::Ref<GroupedContentUI>> registered_;
    int currentModeIndex_ = 0;
};

}  // namespace game
