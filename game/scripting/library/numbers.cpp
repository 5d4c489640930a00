#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "engine/types/convert.h"
#include "game/scripting/library/formatting.h"
#include "game/scripting/library/library.h"
#include "game/scripting/vm/errors.h"

// Numbers, truth values, Convert, Math and MathF.
namespace game::scripting {
namespace {

// The number as a value of this type, rounded to the nearest, halves to even. Empty: it does not convert, or does not fit.
std::optional<StackSlot> Converted(const StackSlot& value, const HostType& type) {
    if (value.IsNull()) return DefaultOf(&type);
    return engine::Convert(ToValue(value), type.record ? *type.record : engine::RecordOf<double>()).transform(FromValue);
}

StackSlot ConvertedOrRaise(const StackSlot& value, const HostType& type) {
    if (std::optional<StackSlot> converted = Converted(value, type)) return *converted;
    const bool isNumber = value.IsNumeric() || (value.As<TextCell>() && Converted(value, *Builtin().int64));
    if (isNumber && type.IsNumeric()) Raise("OverflowException", "Value was either too large or too small.");
    if (value.As<TextCell>()) Raise("FormatException", "Input string was not in a correct format.");
    Raise("InvalidCastException", fmt::format("Cannot convert {} to {}.", TypeNameOf(value), type.shortName));
}

LibraryMembers OfPrimitive(const std::string& self) {
    return {
        {"static " + self + " Parse(string s)", [](Call c) { return c.Text(0), ConvertedOrRaise(c[0], *c.member.owner); }},
        {"static bool TryParse(string s, out " + self + " result)",
         [](Call c) {
             const std::optional<StackSlot> number = c[0].IsNull() ? std::nullopt : Converted(c[0], *c.member.owner);
             c[1] = number.value_or(DefaultOf(c.member.owner));
             return number.has_value();
         }},
        {"int CompareTo(object value)", [](Call c) { return CompareValues(c.self, c[0]); }},
    };
}

template <class T> void AddNumber(LibraryTypes& types, const std::string& name, TypeKind kind) {
    using Limits = std::numeric_limits<T>;
    LibraryMembers members =
        OfPrimitive(name) +
        LibraryMembers{
            {"static " + name + " MinValue", [](Call c) { return FromValue(Limits::lowest()); }},
            {"static " + name + " MaxValue", [](Call c) { return FromValue(Limits::max()); }},
            {"string ToString(string format)", [](Call c) { return FormatValue(c.self, c[0].IsNull() ? u"" : c.Text(0)); }},
        };
    if constexpr (std::is_floating_point_v<T>)
        members =
            members + LibraryMembers{
                          {"static " + name + " Epsilon", [](Call c) { return Limits::denorm_min(); }},
                          {"static " + name + " NaN", [](Call c) { return Limits::quiet_NaN(); }},
                          {"static " + name + " PositiveInfinity", [](Call c) { return Limits::infinity(); }},
                          {"static " + name + " NegativeInfinity", [](Call c) { return -Limits::infinity(); }},
                          {"static bool IsNaN(" + name + " value)", [](Call c) { return std::isnan(c.Number(0)); }},
                          {"static bool IsInfinity(" + name + " value)", [](Call c) { return std::isinf(c.Number(0)); }},
                          {"static bool IsFinite(" + name + " value)", [](Call c) { return std::isfinite(c.Number(0)); }},
                      };
    types.push_back({"System." + name, kind, "IComparable", std::move(members)});
}

LibraryMembers OfConvert() {
    LibraryMembers members{{"static string ToString(object value)", [](Call c) { return TextOf(c[0]); }}};
    for (const char* name : {"Boolean", "Char", "SByte", "Byte", "Int16", "UInt16", "Int32", "UInt32", "Int64", "UInt64",
                             "Single", "Double", "Decimal"})
        members.emplace_back(fmt::format("static {0} To{0}(object value)", name),
                             [](Call c) { return ConvertedOrRaise(c[0], *c.member.type); });
    return members;
}

template <class T> T Argument(Call c, std::size_t i) { return std::is_integral_v<T> ? T(c[i].i64) : T(c.Number(i)); }

template <class T> LibraryMembers OfAnyNumber(std::string_view type) {
    const auto declare = [&](const char* pattern) { return fmt::format(fmt::runtime(pattern), type); };
    return {
        {declare("static {0} Abs({0} value)"),
         [](Call c) {
             if (std::is_integral_v<T> && Argument<T>(c, 0) == std::numeric_limits<T>::lowest()) RaiseOverflow();
             return std::abs(Argument<T>(c, 0));
         }},
        {declare("static {0} Min({0} a, {0} b)"), [](Call c) { return T(std::min(Argument<T>(c, 0), Argument<T>(c, 1))); }},
        {declare("static {0} Max({0} a, {0} b)"), [](Call c) { return T(std::max(Argument<T>(c, 0), Argument<T>(c, 1))); }},
        {declare("static {0} Clamp({0} value, {0} min, {0} max)"),
         [](Call c) {
             if (Argument<T>(c, 1) > Argument<T>(c, 2)) c.RefuseRange(1);
             return T(std::clamp(Argument<T>(c, 0), Argument<T>(c, 1), Argument<T>(c, 2)));
         }},
        {declare("static int Sign({0} value)"), [](Call c) { return (Argument<T>(c, 0) > 0) - (Argument<T>(c, 0) < 0); }},
    };
}

template <class T, double (*function)(double)> constexpr auto kOne = [](Call c) { return T(function(c.Number(0))); };
template <class T, double (*function)(double, double)>
constexpr auto kTwo = [](Call c) { return T(function(c.Number(0), c.Number(1))); };

template <class T> LibraryMembers OfFloats(std::string_view type) {
    const auto one = [&](const char* name) { return fmt::format("static {0} {1}({0} x)", type, name); };
    const auto two = [&](const char* name) { return fmt::format("static {0} {1}({0} x, {0} y)", type, name); };
    return {
        {fmt::format("static {} PI", type), [](Call c) { return std::numbers::pi_v<T>; }},
        {fmt::format("static {} E", type), [](Call c) { return std::numbers::e_v<T>; }},
        {one("Sqrt"), kOne<T, ::sqrt>},
        {one("Sin"), kOne<T, ::sin>},
        {one("Cos"), kOne<T, ::cos>},
        {one("Tan"), kOne<T, ::tan>},
        {one("Asin"), kOne<T, ::asin>},
        {one("Acos"), kOne<T, ::acos>},
        {one("Atan"), kOne<T, ::atan>},
        {one("Sinh"), kOne<T, ::sinh>},
        {one("Cosh"), kOne<T, ::cosh>},
        {one("Tanh"), kOne<T, ::tanh>},
        {one("Cbrt"), kOne<T, ::cbrt>},
        {one("Exp"), kOne<T, ::exp>},
        {one("Log"), kOne<T, ::log>},
        {one("Log10"), kOne<T, ::log10>},
        {one("Floor"), kOne<T, ::floor>},
        {one("Ceiling"), kOne<T, ::ceil>},
        {one("Truncate"), kOne<T, ::trunc>},
        {one("Round"), kOne<T, ::nearbyint>},
        {two("Pow"), kTwo<T, ::pow>},
        {two("Atan2"), kTwo<T, ::atan2>},
        {two("Log"), [](Call c) { return T(std::log(c.Number(0)) / std::log(c.Number(1))); }},
        {fmt::format("static {0} Round({0} x, int digits)", type),
         [](Call c) {
             const double scale = std::pow(10.0, double(c.Index(1, 16))), x = c.Number(0);
             return T(std::abs(x) < 1e16 ? std::nearbyint(x * scale) / scale : x);
         }},
    };
}

}  // namespace

void AddNumbers(LibraryTypes& types) {
    using enum TypeKind;
    AddNumber<int8_t>(types, "SByte", SByte);
    AddNumber<int16_t>(types, "Int16", Int16);
    AddNumber<int32_t>(types, "Int32", Int32);
    AddNumber<int64_t>(types, "Int64", Int64);
    AddNumber<uint8_t>(types, "Byte", Byte);
    AddNumber<uint16_t>(types, "UInt16", UInt16);
    AddNumber<uint32_t>(types, "UInt32", UInt32);
    AddNumber<uint64_t>(types, "UInt64", UInt64);
    AddNumber<float>(types, "Single", Single);
    AddNumber<double>(types, "Double", Double);
    AddNumber<double>(types, "Decimal", Double);  // the parser reads 1.5m as a double too
    types.push_back({"System.Boolean", Bool, "IComparable", OfPrimitive("bool")});
    types.push_back({"System.Convert", Class, "", OfConvert()});
    types.push_back({"System.Math", Class, "",
                     OfAnyNumber<int32_t>("int") + OfAnyNumber<int64_t>("long") + OfAnyNumber<float>("float") +
                         OfAnyNumber<double>("double") + OfFloats<double>("double")});
    types.push_back({"System.MathF", Class, "", OfAnyNumber<float>("float") + OfFloats<float>("float")});
}

}  // namespace game::scripting
