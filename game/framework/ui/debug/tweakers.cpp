#include "game/framework/ui/debug/tweakers.h"

#include <charconv>

#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"

using namespace engine;

namespace game {

void TweakerUIControl::Initialize(std::string description, float current, float minimum, float maximum,
                                  std::function<void(float)> call) {
    text->text = std::move(description);
    slider->SetRange(minimum, maximum);
    slider->SetQuietly(current);
    ShowValue();
    changed_ = std::move(call);
    slider->changed.Add(this, &TweakerUIControl::OnSlid);
    input->ended.Add(this, &TweakerUIControl::OnTyped);
}
void TweakerUIControl::ShowValue() { input->SetQuietly(Value(slider->Value()).Text()); }
void TweakerUIControl::UpdateValue(float value) {
    slider->Set(value);
    ShowValue();
}
void TweakerUIControl::OnSlid(float value) {
    ShowValue();
    if (changed_) changed_(value);
}
void TweakerUIControl::OnTyped(const std::string& typed) {
    float value = 0;
    const auto [end, error] = std::from_chars(typed.data(), typed.data() + typed.size(), value);
    const bool isNumber = error == std::errc() && end == typed.data() + typed.size() && std::isfinite(value);
    UpdateValue(isNumber ? value : slider->Value());
}

void TweakerUI::Initialize(IListener& listener, std::string name) {
    headingText->text = std::move(name);
    loadButton->clicked.Add([&listener] { listener.Load(); }).Forget();
    saveButton->clicked.Add([&listener] { listener.SaveAs(); }).Forget();
}
TweakerUIControl& TweakerUI::AddTweakRange(std::string name, float current, float minimum, float maximum,
                                           std::function<void(float)> changed) {
    TweakerUIControl& row = Instantiate(*rangeTemplate, contentParent.Get());
    row.Initialize(std::move(name), current, minimum, maximum, std::move(changed));
    return row;
}
canvas::Label& TweakerUI::AddTweakDisplay(std::string text) {
    canvas::Label& row = Instantiate(*displayTemplate, contentParent.Get());
    row.text = std::move(text);
    return row;
}

void TweakerUIControl::Describe(Type<TweakerUIControl>& t) {
    t.Name("VYRFramework.TweakerUIControl").Base<Behaviour>();
    t.Field("text", &TweakerUIControl::text);
    t.Field("input", &TweakerUIControl::input);
    t.Field("slider", &TweakerUIControl::slider);
}
void TweakerUI::Describe(Type<TweakerUI>& t) {
    t.Name("VYRFramework.TweakerUI").Base<Behaviour>();
    t.Field("headingText", &TweakerUI::headingText);
    t.Field("loadButton", &TweakerUI::loadButton);
    t.Field("saveButton", &TweakerUI::saveButton);
    t.Field("rangeTemplate", &TweakerUI::rangeTemplate);
    t.Field("displayTemplate", &TweakerUI::displayTemplate);
    t.Field("contentParent", &TweakerUI::contentParent);
}
void TweakerMenuUI::Describe(Type<TweakerMenuUI>& t) {
    t.Name("VYRFramework.TweakerMenuUI").Base<UI>();
    t.Field("contentParent", &TweakerMenuUI::contentParent);
    t.Field("tweakerTemplate", &TweakerMenuUI::tweakerTemplate);
}

}  // namespace game
