#include "game/editor/inspector/document/frame.h"
#include "game/editor/inspector/document/rows.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game::DocumentRows {
namespace {

constexpr int kReadoutLetters = 8;

void ShowNumber(doc::Element& host, NumberRange range, float value) {
    host.Find<doc::Slider>()->SetQuietly(value);
    if (const auto readout = host.Find<doc::TextField>()) readout->SetQuietly(range.Format(value));
}

// A slider and, if wanted, its number to type in.
doc::Slider& BuildSliderWidget(doc::Element& host, NumberRange range, float current, bool showValue,
                               std::function<void(float)> onSettled) {
    auto& slider = AddPiece<doc::Slider>(host, "inspector-slider");
    slider.Find({}, "ui-slider__fill")->Class("inspector-slider__fill");
    slider.SetRange(range.min, range.max);

    doc::TextField* const readout = showValue ? &AddPiece<doc::TextField>(host, "inspector-readout") : nullptr;
    const auto push = [&host, range](float value) { ShowNumber(host, range, value); };
    push(current);

    slider.On<doc::Changed<float>>([=](doc::Changed<float>& moved) {
        push(range.Fit(moved.now));
        onSettled(range.Fit(moved.now));
    });
    if (!readout) return slider;
    readout->delayed = true;
    readout->edit.limit = kReadoutLetters;
    readout->On<doc::Changed<std::string>>([=, &slider](doc::Changed<std::string>& typed) {
        const std::optional<float> number = range.Typed(typed.now);
        push(number.value_or(slider.Value()));
        if (number) onSettled(*number);
    });
    return slider;
}

// Marks the default: where the middle of the handle is at that value.
void AddDefaultTick(doc::Slider& slider, NumberRange range, float value) {
    const float share = range.min == range.max ? 0 : Clamp01((value - range.min) / (range.max - range.min));
    doc::Element &track = *slider.Find({}, "ui-slider__track"), &handle = *slider.Find({}, "ui-slider__handle");
    auto& tick = AddPiece(track, "inspector-slider__default");
    tick.picks = false;
    track.Insert(handle.Index(), tick.shared_from_this());
    track.On<doc::GeometryChanged>([&track, &handle, &tick, share](doc::GeometryChanged&) {
        const float grip = handle.Layout().width;
        tick.Inline().Left(grip / 2 + (track.Layout().width - grip) * share);
    });
}

void AddRangeEndLabels(doc::Element& row) {
    auto& ends = AddPiece(row, "inspector-slider-ends");
    ends.picks = false;
    for (const LanguageKey& key : {LanguageKey("inspector_slider_min", "MIN"), LanguageKey("inspector_slider_max", "MAX")})
        ends.AddNew<doc::Label>(Language::GetTranslation(key))->picks = false;
}

template <class Begin, class End> void TellBetween(doc::Element& element, const std::function<void(bool)>& tell) {
    if (!tell) return;
    element.On<Begin>([tell](Begin&) { tell(true); });
    element.On<End>([tell](End&) { tell(false); });
}

}  // namespace

void AddToggle(const Wanted& wanted) {
    const Row row(wanted.parent, wanted.bound, wanted.label, true);
    doc::Toggle& toggle = *row.widgetHost.AddNew<doc::Toggle>();
    row.Follow([&toggle](const Value& value) { toggle.SetQuietly(value == Value(true)); });
    toggle.On<doc::Changed<bool>>([bound = wanted.bound](doc::Changed<bool>& flipped) { bound.Commit(flipped.now); });
    row.ActivateFromRow([&toggle] { toggle.Set(!toggle.Value()); });
}

void AddRange(const Wanted& wanted, NumberRange range, const RangeOptions& options) {
    const Row row(wanted.parent, wanted.bound, wanted.label);
    const auto markDefault = [&host = row.widgetHost, marks = options.changeKnobColorOnDefaultValue,
                              at = options.defaultValue](float value) {
        host.Find<doc::Slider>()->Class("at-default", marks && Near(value, float(at)));
    };
    const float current = NumberOf(wanted.bound.Get());
    doc::Slider& slider =
        BuildSliderWidget(row.widgetHost, range, current, options.showValue, [=, bound = wanted.bound](float value) {
            if (range.Boxed(value) != bound.Get()) bound.Commit(range.Boxed(value));
        });
    row.Follow([=, &host = row.widgetHost](const Value& value) {
        ShowNumber(host, range, NumberOf(value));
        markDefault(NumberOf(value));
    });
    if (options.changeKnobColorOnDefaultValue) AddDefaultTick(slider, range, float(options.defaultValue));
    if (!options.showValue) AddRangeEndLabels(row.row);
    TellBetween<doc::PointerDown, doc::PointerUp>(slider, options.onSliderSelectionChange);
}

void AddVector2(const Wanted& wanted, NumberRange range) {
    auto& stack = AddPiece(Row(wanted.parent, wanted.bound, wanted.label).widgetHost, "inspector-vec2");
    for (const auto& [letter, part] : {std::pair{"X", &Vec2::x}, std::pair{"Y", &Vec2::y}}) {
        auto& axis = AddPiece(stack, "inspector-vec2__axis");
        AddPiece<doc::Label>(axis, "inspector-vec2__axis-label", letter).picks = false;
        BuildSliderWidget(axis, range, PairOf(wanted.bound.Get()).*part, true,
                          [bound = wanted.bound, part = part](float value) {
                              Vec2 pair = PairOf(bound.Get());
                              pair.*part = value;
                              bound.Commit(pair);
                          });
    }
}

void AddChoice(const Wanted& wanted, std::vector<std::string> choices) {
    const Row row(wanted.parent, wanted.bound, wanted.label);
    auto& segments = AddPiece(row.widgetHost, "inspector-seg");
    const std::vector<Value> values = ValuesOfChoices(*wanted.bound.member, choices);
    for (int i = 0; i < std::ssize(choices); i++) {
        auto& segment = AddPiece<doc::Button>(segments, "inspector-seg__opt", Translated(choices[i]));
        segment.Class("inspector-seg__opt--gap", i > 0);
        segment.clicked.Add([bound = wanted.bound, value = values[i]] { bound.Commit(value); }).Forget();
    }
    row.Follow([&segments, values](const Value& held) {
        for (const auto& segment : segments.Children())
            segment->Class("is-selected", segment->Index() == IndexOfChoice(values, held));
    });
}

void AddText(const Wanted& wanted, const TextOptions& options) {
    const Row row(wanted.parent, wanted.bound, wanted.label);
    auto& field = AddPiece<doc::TextField>(row.widgetHost, "inspector-textfield");
    field.SetQuietly(wanted.bound.Get().Text());
    field.On<doc::Changed<std::string>>(
        [bound = wanted.bound](doc::Changed<std::string>& typed) { bound.Commit(typed.now); });
    row.row.On<doc::Click>([&field](doc::Click&) { field.Focus(); });
    TellBetween<doc::FocusIn, doc::FocusOut>(field, options.onInputFieldSelectionChange);
}

void AddButton(doc::Element& parent, IInspectable& obj, const Member& method, const LanguageKey& text,
               const ButtonOptions& options) {
    auto& button = AddPiece<doc::Button>(parent, "inspector-button", Language::GetTranslation(text));
    button.SetName(method.Name());
    const auto call = [obj = Ref(&obj), &method, given = options.args] {
        if (!obj) return;
        const BoundMember edit{obj, &method, {}};
        BoundMember::State before = edit.SnapshotAll();
        std::vector<Value> arguments = given;
        method.Call(obj, arguments);
        edit.PushEditHistory(std::move(before));
    };
    button.clicked.Add(call).Forget();
    ApplyConditionalVisibility(button, obj, method);
    if (options.onGetDocumentButton) options.onGetDocumentButton(button);
}

}  // namespace game::DocumentRows
