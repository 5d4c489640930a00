#include "game/scripting/host/ui/controls.h"

#include "engine/types/convert.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/units.h"
#include "game/scripting/host/ui/elements.h"

namespace game {
namespace {

template <class T> std::optional<T> ValueAs(const engine::Value& value) {
    const std::optional<engine::Value> converted = engine::Convert(value, engine::RecordOf<T>());
    return converted && converted->As<T>() ? std::optional(*converted->As<T>()) : std::nullopt;
}

std::string_view CutTo(std::string_view text, int units) { return text.substr(0, engine::ui::ByteAt(text, units)); }

template <class T> void SetField(doc::Element& element, const std::optional<T>& value) {
    auto* const field = dynamic_cast<doc::Field<T>*>(&element);
    if (field && value && *value != field->Value()) field->SetQuietly(*value);
}

}  // namespace

std::string TextOf(const doc::Element& element) {
    if (const auto* text = dynamic_cast<const doc::Text*>(&element)) return text->Get();
    const auto* field = dynamic_cast<const doc::AnyField*>(&element);
    return field ? field->Caption() : "";
}

void SetText(doc::Element& element, std::string_view text, int mostUnits) {
    text = CutTo(text, mostUnits);
    if (auto* label = dynamic_cast<doc::Text*>(&element)) label->Set(text);
    else if (auto* field = dynamic_cast<doc::AnyField*>(&element)) field->SetCaption(text);
}

engine::Value ValueOf(const doc::Element& element) {
    if (const auto* field = dynamic_cast<const doc::Field<bool>*>(&element)) return field->Value();
    if (const auto* field = dynamic_cast<const doc::Field<int>*>(&element)) return field->Value();
    if (const auto* field = dynamic_cast<const doc::Field<float>*>(&element)) return field->Value();
    if (const auto* field = dynamic_cast<const doc::Field<std::string>*>(&element)) return field->Value();
    if (const auto* shape = dynamic_cast<const Shape*>(&element)) return shape->Value();
    return {};
}

void SetValue(doc::Element& element, const engine::Value& value, int mostUnits) {
    if (dynamic_cast<doc::Text*>(&element)) return SetText(element, value.Text(), mostUnits);
    if (dynamic_cast<doc::TextField*>(&element))
        return SetField<std::string>(element, std::string(CutTo(value.Text(), mostUnits)));
    if (auto* dropdown = dynamic_cast<doc::Dropdown*>(&element); dropdown && ValueAs<std::string>(value)) {
        if (std::ranges::count(dropdown->Choices(), value.Text())) SetField<std::string>(element, value.Text());
        return;
    }
    SetField(element, ValueAs<bool>(value));
    const std::optional<double> number = ValueAs<double>(value);
    if (!number || std::isnan(*number)) return;
    const double bounded = std::clamp(*number, -1e9, 1e9);
    SetField<int>(element, int(std::lround(bounded)));
    SetField<float>(element, float(bounded));
    if (auto* shape = dynamic_cast<Shape*>(&element)) shape->SetValue(bounded);
}

}  // namespace game
