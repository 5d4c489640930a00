#include "game/framework/ui/binding/data_binding.h"

#include "engine/types/codec.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {

void DateTimeBind::BindData(const DateTime& source) {
    const DateTime time = kind == Kind::Local ? source.Local() : kind == Kind::Utc ? source.Utc() : source;
    const std::string text = TextOf(time);
    if (dateTimeDisplay) dateTimeDisplay->text = text;
    onBindDateTime.Raise(time);
}

std::string DateTimeBind::TextOf(DateTime time) const {
    try {
        if (!format.empty()) return FormatDate(time, format, Language::GetDateTimeFormatInfo());
    } catch (const FormatError&) {
        Log::Error("Caught FormatException while binding DateTime. Format string: " + format, this);
    }
    return FormatDate(time, "G", Language::GetDateTimeFormatInfo());
}

void IModuleBindings::Describe(Type<IModuleBindings>& t) { t.Name("VYRGames.IModuleBindings").Interface(); }

void DataBinding<>::Describe(Type<DataBinding>& t) {
    t.Name("VYRGames.DataBinding").Base<Behaviour>();
    t.Field("m_onValueChangedTypeless", &DataBinding::onValueChangedTypeless);
    t.Method("BindValue", &DataBinding::BindValue);
}
void TypelessDataBinding::Describe(Type<TypelessDataBinding>& t) {
    t.Name("VYRGames.TypelessDataBinding");
    DescribeBinding(t);
}

void Describe(Type<DateTimeBind::Kind>& t) {
    using enum DateTimeBind::Kind;
    t.Name("VYRGames.DateTimeBind+Kind").Value("Source", Source).Value("Utc", Utc).Value("Local", Local);
}
void DateTimeBind::Describe(Type<DateTimeBind>& t) {
    t.Name("VYRGames.DateTimeBind");
    DescribeBinding(t);
    t.Field("m_kind", &DateTimeBind::kind);
    t.Field("m_format", &DateTimeBind::format);
    t.Field("m_dateTimeDisplay", &DateTimeBind::dateTimeDisplay);
    t.Field("m_onBindDateTime", &DateTimeBind::onBindDateTime);
}

}  // namespace game
