#include "game/editor/inspector/controls/number_controls.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/handles/drag_detection.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/framework/localization/clock_texts.h"

using namespace engine;

namespace game {

static void AcceptNumbers(canvas::InputField& field) {
    field.edit.validate = [](std::string_view, int, char32_t letter) {
        return std::u32string_view(U"0123456789.,-+e").contains(letter) ? letter : 0;
    };
}

static void ShowUnlessEdited(canvas::InputField& field, std::string text) {
    if (!field.Editing()) field.SetQuietly(std::move(text));
}

static float ShareOf(const NumberRange& range, float value) {
    return std::abs(range.max - range.min) < 0.0001f ? 0 : Clamp01((value - range.min) / (range.max - range.min));
}

// ---- The widget

void NumberWidget::OnAwake() {
    SliderDrag& drag = *slider->Get<SliderDrag>();
    drag.onDragStart.Add(this, &NumberWidget::Grab);
    drag.onDragEnd.Add(this, &NumberWidget::Release);
    slider->changed.Add(this, &NumberWidget::Slide);
    input->changed.Add(this, &NumberWidget::NoteTyping);
    input->ended.Add(this, &NumberWidget::EndTyping);
    AcceptNumbers(*input);
}

void NumberWidget::Show(float position, std::string text) {
    slider->SetQuietly(position);
    ShowUnlessEdited(*input, std::move(text));
}

void NumberWidget::Grab(float) {
    if (!std::exchange(held_, true)) onHeld.Raise(true);
}

void NumberWidget::Slide(float position) {
    onSlid.Raise(position);
    if (!held_) onFinished.Raise();
}

void NumberWidget::Release(float) {
    if (!std::exchange(held_, false)) return;
    onFinished.Raise();
    onHeld.Raise(false);
}

// Only typed numbers are passed on: a mere visit to the field would give all objects the rounded number of the first.
void NumberWidget::EndTyping(const std::string& text) {
    if (std::exchange(typed_, false)) onTyped.Raise(text);
    onFinished.Raise();
}

// ---- One number

void RangeControl::OnAwake() {
    widget->onSlid.Add(this, &RangeControl::SetFromFloat);
    widget->onTyped.Add(this, &RangeControl::OnValueTyped);
    widget->onHeld.Add(this, &RangeControl::TellInUse);
    widget->onFinished.Add(this, &RangeControl::CommitChanges);
}

void RangeControl::Configure(float min, float max, const RangeOptions& options) {
    range_ = NumberRange::For(Member(), min, max);
    easing_ = options.easing;
    interval_ = std::max(options.interval, 1);
    if (options.changeKnobColorOnDefaultValue) defaultValue_ = float(options.defaultValue);
    widget->input->GetObject().SetActive(options.showValue);
    sliderLabel->SetActive(!options.showValue);
}

void RangeControl::Configure(const engine::Member& minMaxGetter, const RangeOptions& options) {
    if (&minMaxGetter.Type() != &RecordOf<Vec2>())
        throw ArgumentError(
            fmt::format("RangeControl cannot be created with a 'minMaxGetter' method that returns {}. Method "
                        "should have Vector2 return type.",
                        minMaxGetter.Type().Name()),
            "minMaxGetter");
    minMaxGetter_ = &minMaxGetter;
    Configure(0, 1, options);
}

void RangeControl::UpdateDisplay() {
    if (minMaxGetter_) {
        const Vec2 bounds = PairOf(minMaxGetter_->Get(ActiveTargets().front()));
        range_.min = bounds.x, range_.max = bounds.y;
    }
    const float value = Snapped(NumberOf(GetFirstValue()));
    widget->Show(ui::EasedInverse(easing_, ShareOf(range_, value)), Text(value));
    if (defaultValue_) sliderKnobImage->colour = value == *defaultValue_ ? Colour::White() : nonDefaultColor;
}

void RangeControl::SetFromFloat(float position) {
    const float value = Snapped(std::lerp(range_.min, range_.max, ui::Eased(easing_, position)));
    SetValue(range_.Boxed(std::clamp(value, std::min(range_.min, range_.max), std::max(range_.min, range_.max))));
}

void RangeControl::OnValueTyped(const std::string& text) {
    if (const std::optional<float> number = range_.Typed(text)) SetValue(range_.Boxed(*number));
}

float TimeControl::Snapped(float value) const { return std::nearbyint(value / float(interval_)) * float(interval_); }
std::string TimeControl::Text(float value) const { return TimeHelperS::MMSS(value); }

// ---- Two numbers

void Vector2RangeControl::OnAwake() {
    Wire(*widgetX, &Vec2::x);
    Wire(*widgetY, &Vec2::y);
}

void Vector2RangeControl::Wire(NumberWidget& widget, float Vec2::* axis) {
    const auto typed = [this, axis](const std::string& text) {
        if (const std::optional<float> number = range.Typed(text)) SetAxis(axis, *number);
    };
    widget.onTyped.Add(typed).Forget();
    widget.onSlid.Add([this, axis](float position) { SetAxis(axis, std::lerp(range.min, range.max, position)); }).Forget();
    widget.onFinished.Add(this, &Vector2RangeControl::CommitChanges);
}

void Vector2RangeControl::SetAxis(float Vec2::* axis, float value) {
    ChangeValues([&](const Value& old) {
        Vec2 pair = PairOf(old);
        pair.*axis = value;
        return Value(pair);
    });
}

void Vector2RangeControl::UpdateDisplay() {
    const Vec2 pair = PairOf(GetFirstValue());
    widgetX->Show(ShareOf(range, pair.x), range.Format(range.Fit(pair.x)));
    widgetY->Show(ShareOf(range, pair.y), range.Format(range.Fit(pair.y)));
}

// ---- Three numbers

static Vec3 VectorOf(const Value& value) { return value.As<Vec3>() ? *value.As<Vec3>() : Vec3(); }

// To the thousandth: the narrow fields would show -0.0000038 as -3.8146973, without its exponent.
static std::string Short(float value) { return Value(std::round(value * 1000) / 1000 + 0.0f).Text(); }

void Vector3Control::OnAwake() {
    Wire(*vectorX, &Vec3::x);
    Wire(*vectorY, &Vec3::y);
    Wire(*vectorZ, &Vec3::z);
}

// Changes only this axis, since several objects may differ along the others.
void Vector3Control::Wire(canvas::InputField& field, float Vec3::* axis) {
    AcceptNumbers(field);
    const auto typed = [this, axis](const std::string& text) {
        const std::optional<float> number = TryParseInputNumber(text);
        if (!number) return;
        ChangeValues([&](const Value& old) {
            Vec3 vector = VectorOf(old);
            vector.*axis = *number;
            return Value(vector);
        });
    };
    field.changed.Add(typed).Forget();
    field.ended.Add(this, &Vector3Control::OnEndEdit);
}

void Vector3Control::UpdateDisplay() {
    const Vec3 vector = VectorOf(GetFirstValue());
    ShowUnlessEdited(*vectorX, Short(vector.x));
    ShowUnlessEdited(*vectorY, Short(vector.y));
    ShowUnlessEdited(*vectorZ, Short(vector.z));
}

// ---- Names

void NumberWidget::Describe(Type<NumberWidget>& t) {
    t.Name("InspectorNumberWidget").Base<Behaviour>();
    t.Field("m_slider", &NumberWidget::slider);
    t.Field("m_input", &NumberWidget::input);
}

void RangeControl::Describe(Type<RangeControl>& t) {
    t.Name("RangeControl").Base<InspectorMemberControl>();
    t.Field("m_widget", &RangeControl::widget);
    t.Field("m_sliderLabel", &RangeControl::sliderLabel);
    t.Field("m_sliderKnobImage", &RangeControl::sliderKnobImage);
    t.Field("nonDefaultColor", &RangeControl::nonDefaultColor);
}

void TimeControl::Describe(Type<TimeControl>& t) { t.Name("TimeControl").Base<RangeControl>(); }

void Vector2RangeControl::Describe(Type<Vector2RangeControl>& t) {
    t.Name("Vector2RangeControl").Base<InspectorMemberControl>();
    t.Field("m_widgetX", &Vector2RangeControl::widgetX);
    t.Field("m_widgetY", &Vector2RangeControl::widgetY);
}

void Vector3Control::Describe(Type<Vector3Control>& t) {
    t.Name("Vector3Control").Base<InspectorMemberControl>();
    t.Field("vectorX", &Vector3Control::vectorX);
    t.Field("vectorY", &Vector3Control::vectorY);
    t.Field("vectorZ", &Vector3Control::vectorZ);
}

}  // namespace game
