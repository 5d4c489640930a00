#include "game/editor/inspector/control_factory.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/inspector/controls/buttons.h"
#include "game/editor/inspector/controls/choice_controls.h"
#include "game/editor/inspector/controls/color_control.h"
#include "game/editor/inspector/controls/number_controls.h"
#include "game/editor/inspector/controls/preset_controls.h"
#include "game/editor/inspector/controls/text_controls.h"
#include "game/editor/inspector/document/rows.h"
#include "game/editor/inspector/help.h"
#include "game/editor/inspector/inspector_helper.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/framework/core/online_chat.h"

using namespace engine;

namespace game::InspectorControlFactory {
namespace {

AssetKey Template(Name name) { return fmt::format("RuntimeEditor/Inspector/{}", name); }

// The request of a component for a row. If the member doesn't exist, there is no row.
class Request {
public:
    template <class Options> Request(IInspectable& obj, Name label, Name member, RowParent parent, const Options& options)
        : obj_(obj),
          label_(label),
          member_(InspectorHelper::GetMember(RecordOf(obj), member)),
          parent_(parent),
          onValueChange_(options.onValueChange),
          disallowMultiEdit_(options.disallowMultiEdit) {}

    // Adds a row if the parent is a document.
    template <class Add> Request& InDocument(Add add) {
        if (member_ && parent_.element)
            add(DocumentRows::Wanted{*parent_.element, label_, {&obj_, member_, onValueChange_}});
        return *this;
    }

    // Adds a row if the parent is a section. A row that is already there is not configured again.
    template <class T>
    T* InSection(Name templateName, const std::function<void(T&)>& configure = {}, std::function<void(bool)> inUse = {}) {
        if (!member_ || !parent_.section) return nullptr;
        const auto showsTheSame = [&](InspectorControl& row) {
            return typeid(row) == typeid(T) && row.IsControlFor(*member_);
        };
        const auto produce = [&]() -> InspectorControl& {
            LanguageKey name = verbatim_ ? LanguageKey("preformatted", "{0}").With(label_) : LanguageKey::FromData(label_);
            const auto* const help = member_->template Mark<InspectableHelpAttribute>();
            if (help) name = LanguageKey::Format("{0} (?)", name, {});
            T& row =
                InspectorMemberControl::Create<T>(Template(templateName), *member_, name, parent_.section->GetTransform());
            if (help) {
                row.nameText->raycasts = true;
                ToolTipControl::CreateToolTip(std::string(help->text), row.GetObject());
            }
            if (configure) configure(row);
            return row;
        };
        T& row =
            static_cast<T&>(InspectorControl::Inspect(obj_, showsTheSame, produce, *parent_.section, disallowMultiEdit_));
        row.RegisterValueChangeCallback(obj_, onValueChange_);
        row.RegisterInUseCallback(obj_, std::move(inUse));
        return &row;
    }

    Request& Verbatim() { return verbatim_ = true, *this; }  // the label is shown as it is, and not translated
    const Member& Edited() const { return *member_; }

private:
    IInspectable& obj_;
    Name label_;
    const Member* member_;
    RowParent parent_;
    std::function<void()> onValueChange_;
    bool disallowMultiEdit_, verbatim_ = false;
};
using DocumentRows::Wanted;

void TextRow(Name templateName, IInspectable& obj, Name label, Name member, RowParent parent, const TextOptions& options) {
    if (!OnlineChat::ShowsSigns()) return;
    Request(obj, label, member, parent, options)
        .InDocument([&](const Wanted& row) { DocumentRows::AddText(row, options); })
        .InSection<StringInputControl>(templateName, {}, options.onInputFieldSelectionChange);
}

template <class T> void PresetRow(Name templateName, Request request, const PresetTabs& tabs, const PopupOptions& options) {
    request.InDocument([&](const Wanted& row) { DocumentRows::AddPreset(row, tabs, options); })
        .template InSection<T>(templateName, [&](T& row) { row.SetTabs(tabs); }, options.onShowHidePopup);
}

bool HasOptions(const PresetPropertyOptions* options, Name label) {
    if (!options)
        Log::Error(
            fmt::format("[InspectorControlFactory] '{}' has no PresetPropertyOptions assigned — row skipped.", label));
    return options;
}

void ButtonRow(Name templateName, IInspectable& obj, Name methodName, const LanguageKey& text, RowParent parent,
               const ButtonOptions& options) {
    const Member* const method = InspectorHelper::GetMethod(RecordOf(obj), methodName, parent.element);
    if (!method && parent.element)
        Log::Warning(fmt::format("[InspectorControlFactory] no method '{}' on {}", methodName, RecordOf(obj).ShortName()));
    if (!method) return;
    if (parent.element) return DocumentRows::AddButton(*parent.element, obj, *method, text, options);

    const auto showsTheSame = [&](InspectorControl& row) {
        return typeid(row) == typeid(InspectorButton) && static_cast<InspectorButton&>(row).Calls(*method, options);
    };
    const auto produce = [&]() -> InspectorControl& {
        auto& button =
            InspectorButton::CreateButton(Template(templateName), *method, parent.section->GetTransform(), options.args);
        button.SetName(std::string(methodName));
        button.LocalizeButtonText(text);
        if (options.onGetButton) options.onGetButton(button);
        return button;
    };
    InspectorControl::Inspect(obj, showsTheSame, produce, *parent.section, options.disallowMultiEdit);
}

}  // namespace

// ---- Choices

void ToggleProperty(IInspectable& obj, Name label, Name member, RowParent parent, const RowOptions& options) {
    Request(obj, label, member, parent, options)
        .InDocument(&DocumentRows::AddToggle)
        .InSection<ToggleControl>("TogglePropertyUI");
}

void ToggleGroupProperty(IInspectable& obj, Name label, Name member, Name groupId, Section& parent,
                         const RowOptions& options) {
    Request(obj, label, member, parent, options).InSection<ToggleControl>("TogglePropertyUI", [&](ToggleControl& row) {
        row.SetGroup(std::string(groupId));
    });
}

void EnumProperty(IInspectable& obj, Name label, Name member, Section& parent, const RowOptions& options) {
    Request(obj, label, member, parent, options).InSection<EnumControl>("OptionEnumPropertyUI");
}

void DropdownProperty(IInspectable& obj, Name label, Name member, std::vector<std::string> choices, RowParent parent,
                      const RowOptions& options) {
    Request request(obj, label, member, parent, options);
    request.InDocument([&](const Wanted& row) { DocumentRows::AddChoice(row, choices); });
    request.InSection<DropdownPresetControl>("OptionDropdownPropertyUI", [&](DropdownPresetControl& row) {
        std::vector<Value> values = ValuesOfChoices(request.Edited(), choices);
        for (std::string& text : choices) text = DropdownPresetControl::TextOf(text);
        row.SetOptions(std::move(values), choices);
    });
}

void DropdownIndexProperty(IInspectable& obj, Name label, Name member, std::vector<std::string> shown, Section& parent,
                           const RowOptions& options, const std::vector<std::string>& held) {
    Request request(obj, label, member, parent, options);
    request.InSection<DropdownPresetControl>("OptionDropdownPropertyUI", [&](DropdownPresetControl& row) {
        row.SetOptions(ValuesOfChoices(request.Edited(), held.empty() ? shown : held), shown);
    });
}

// ---- Numbers

void RangeProperty(IInspectable& obj, Name label, Name member, float min, float max, RowParent parent,
                   const RangeOptions& options) {
    Request(obj, label, member, parent, options)
        .InDocument(
            [&](const Wanted& row) { DocumentRows::AddRange(row, NumberRange::For(*row.bound.member, min, max), options); })
        .InSection<RangeControl>(
            "RangePropertyUI", [&](RangeControl& row) { row.Configure(min, max, options); },
            options.onSliderSelectionChange);
}

void RangeProperty(IInspectable& obj, Name label, Name member, Name minMaxGetter, RowParent parent,
                   const RangeOptions& options) {
    const Member* const getter = InspectorHelper::GetReadableMember(RecordOf(obj), minMaxGetter);
    if (parent.element) {
        const Vec2 bounds = getter ? PairOf(getter->Get(obj)) : Vec2{0, 1};
        return RangeProperty(obj, label, member, bounds.x, bounds.y, parent, options);
    }
    if (!getter) throw NullArgument("minMaxGetter");
    Request(obj, label, member, parent, options)
        .Verbatim()
        .InSection<RangeControl>(
            "RangePropertyUI", [&](RangeControl& row) { row.Configure(*getter, options); }, options.onSliderSelectionChange);
}

void TimeProperty(IInspectable& obj, Name label, Name member, float min, float max, Section& parent,
                  const RangeOptions& options) {
    Request(obj, label, member, parent, options)
        .InSection<TimeControl>(
            "TimePropertyUI", [&](TimeControl& row) { row.Configure(min, max, options); }, options.onSliderSelectionChange);
}

void Vector2RangeProperty(IInspectable& obj, Name label, Name member, float min, float max, RowParent parent,
                          const RowOptions& options) {
    Request(obj, label, member, parent, options)
        .InDocument([&](const Wanted& row) { DocumentRows::AddVector2(row, {min, max}); })
        .InSection<Vector2RangeControl>("Vec2RangePropertyUI", [&](Vector2RangeControl& row) { row.range = {min, max}; });
}

void Vector3Property(IInspectable& obj, Name label, Name member, Section& parent, const RowOptions& options) {
    Request(obj, label, member, parent, options).InSection<Vector3Control>("Vector3PropertyUI");
}

// ---- Rows with a popup

void ColorProperty(IInspectable& obj, Name label, Name member, RowParent parent, const ColorOptions& options) {
    Request request(obj, label, member, parent, options);
    request.InDocument([&](const Wanted& row) { DocumentRows::AddColor(row, options); });
    request.InSection<ColorControl>(
        "ColorPropertyUI", [&](ColorControl& row) { row.rules = ColorRules(request.Edited(), options); },
        options.onShowHidePopup);
}

void PresetProperty(IInspectable& obj, Name label, Name member, PresetPropertyOptions* list, RowParent parent,
                    const PopupOptions& options) {
    if (HasOptions(list, label))
        PresetRow<InspectorMemberPopupControl>("TexturePropertyUI", {obj, label, member, parent, options}, {list}, options);
}

void TabbedPresetProperty(IInspectable& obj, Name label, Name member, const Tabs& tabs, RowParent parent,
                          const PopupOptions& options) {
    if (tabs.empty()) return Log::Error("[InspectorControlFactory] TabbedPresetProperty requires at least one tab.");
    if (!std::ranges::all_of(tabs, [&](const PresetPropertyOptions* tab) { return HasOptions(tab, label); })) return;
    PresetRow<InspectorMemberPopupControl>("TexturePropertyUI", {obj, label, member, parent, options},
                                           {tabs.begin(), tabs.end()}, options);
}

void StyleProperty(IInspectable& obj, Name label, Name member, GameObjectPropertyOptions* styles, Section& parent,
                   const PopupOptions& options) {
    if (HasOptions(styles, label))
        PresetRow<StylePopupControl>("StylePropertyUI", {obj, label, member, parent, options}, {styles}, options);
}

// ---- Texts

void StringProperty(IInspectable& obj, Name label, Name member, RowParent parent, const TextOptions& options) {
    TextRow("StringInputPropertyUI", obj, label, member, parent, options);
}

void TextProperty(IInspectable& obj, Name label, Name member, Section& parent, const TextOptions& options) {
    TextRow("TextInputPropertyUI", obj, label, member, parent, options);
}

SceneObject* StringLabelProperty(IInspectable& obj, Name text, Name member, Section& parent, Colour colour,
                                 const RowOptions& options) {
    const auto* const row =
        Request(obj, text, member, parent, options)
            .Verbatim()
            .InSection<LabelControl>("LabelPropertyUI", [&](LabelControl& made) { made.nameText->colour = colour; });
    return row ? &row->GetObject() : nullptr;
}

SceneObject* StringLabelProperty(IInspectable& obj, const LanguageKey& text, Name member, Section& parent, Colour colour,
                                 const RowOptions& options) {
    SceneObject* const row = StringLabelProperty(obj, text.English(), member, parent, colour, options);
    if (row) InspectorControl::Localize(row->Get<LabelControl>()->nameText.Get(), text);
    return row;
}

void DisplayButtonProperty(IInspectable& obj, Name label, Name member, Name method, Name buttonName, Section& parent,
                           const DisplayOptions& options) {
    auto* const row = Request(obj, label, member, parent, options)
                          .InSection<DisplayControl>("FloatDisplayButtonPropertyUI", [&](DisplayControl& made) {
                              made.Configure(buttonName, options);
                              made.SetMethod(obj, std::string(method));
                          });
    if (row) row->RegisterOpenButtonSelection(obj, options.onShowButton);
}

// ---- Buttons

void Button(IInspectable& obj, Name method, const LanguageKey& text, RowParent parent, const ButtonOptions& options) {
    ButtonRow("ButtonPropertyUI", obj, method, text, parent, options);
}

void LargeButton(IInspectable& obj, Name method, const LanguageKey& text, Section& parent, const ButtonOptions& options) {
    ButtonRow("LargeButtonPropertyUI", obj, method, text, parent, options);
}

void ButtonGrid(IInspectable& obj, Name label, Name countMember, Section& parent, Name clickMethod,
                const GridOptions& options) {
    const Member* const count = InspectorHelper::GetReadableMember(RecordOf(obj), countMember);
    const Member* const click = InspectorHelper::GetMethod(RecordOf(obj), clickMethod);
    if (!count || !click) return;
    const auto showsTheSame = [&](InspectorControl& row) {
        return typeid(row) == typeid(DynamicButtonGrid) && row.IsControlFor(*count) && row.IsControlFor(*click);
    };
    const auto produce = [&]() -> InspectorControl& {
        auto& grid =
            DynamicButtonGrid::CreateButtonGrid(Template("DynamicButtonGridPropertyUI"), *count,
                                                Template("DynamicButtonGridButtonUI"), *click, parent.GetTransform());
        grid.LocalizeGridText(LanguageKey::FromData(label));
        grid.onCreateNewButton = [owner = Ref(&obj), created = options.onCreateButton](InspectorImageButton& button,
                                                                                       int index) {
            if (owner && created) created(button, index);
        };
        return grid;
    };
    InspectorControl::Inspect(obj, showsTheSame, produce, parent, options.disallowMultiEdit);
}

// ---- Rows that depend on others

canvas::CanvasGroup& SubContent(Section* parent) {
    return Assets::Instantiate<canvas::CanvasGroup>(Template("SubContentUI").key,
                                                    parent ? &parent->GetTransform() : nullptr);
}

void ToggleSubContent(canvas::CanvasGroup& group, bool enabled, Section* reparent) {
    if (reparent) group.GetTransform().SetParent(&reparent->GetTransform(), Keep::Local);
    group.interactable = enabled;
    group.alpha = enabled ? 1 : 0.25f;
}

}  // namespace game::InspectorControlFactory
