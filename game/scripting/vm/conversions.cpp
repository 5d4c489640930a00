#include "game/scripting/vm/conversions.h"

#include <cmath>
#include <limits>

#include "engine/types/convert.h"
#include "game/scripting/vm/cells.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/lambdas.h"

namespace game::scripting {
namespace {

struct Range {
    int64_t least, most;
};
template <class T> constexpr Range kRange{std::numeric_limits<T>::min(), std::numeric_limits<T>::max()};

// An unsigned 64-bit integer travels as the same bits.
Range RangeOf(TypeKind kind) {
    switch (kind) {
        case TypeKind::SByte: return kRange<int8_t>;
        case TypeKind::Int16: return kRange<int16_t>;
        case TypeKind::Int32: return kRange<int32_t>;
        case TypeKind::Byte: return kRange<uint8_t>;
        case TypeKind::Char:
        case TypeKind::UInt16: return kRange<uint16_t>;
        case TypeKind::UInt32: return kRange<uint32_t>;
        default: return kRange<int64_t>;
    }
}
bool IsWithin(int64_t number, TypeKind kind) { return number >= RangeOf(kind).least && number <= RangeOf(kind).most; }

StackSlot IntegerOf(int64_t number, TypeKind kind) {
    const bool wide = kind == TypeKind::Int64 || kind == TypeKind::UInt32 || kind == TypeKind::UInt64;
    return wide ? StackSlot::FromI64(number) : StackSlot::FromI32(int32_t(number));
}

// Converts texts, truth values and enumerations.
void ConvertByRegistry(StackSlot& value, const HostType& type) {
    if (value.IsObject() && !value.As<TextCell>() && value.obj->type->kind != TypeKind::Enum) return;
    const engine::TypeRecord& record = type.record ? *type.record : engine::RecordOf<double>();
    if (const std::optional<engine::Value> converted = engine::Convert(ToValue(value), record))
        value = FromValue(*converted);
}

void ConvertToPrimitive(StackSlot& value, const HostType& type) {
    const TypeKind kind = type.kind;
    const bool isWhole = value.IsInt() || value.tag == ValueTag::Char;
    if (type.IsIntegral() && isWhole) {
        if (IsWithin(value.i64, kind)) value = IntegerOf(value.i64, kind);
    } else if (type.IsIntegral() && value.IsFloat()) {
        value = IntegerOf(std::clamp(Truncate(value.f64), RangeOf(kind).least, RangeOf(kind).most), kind);
    } else if (type.IsFloating() && value.IsNumeric()) {
        const double number = value.AsDoubleUnchecked();
        value = kind == TypeKind::Single ? StackSlot::FromF32(float(number)) : StackSlot::FromF64(number);
    } else if (kind == TypeKind::Char && isWhole) {
        if (IsWithin(value.i64, kind)) value = StackSlot::FromChar(char16_t(value.i64));
    } else if (kind != TypeKind::Bool || value.tag != ValueTag::Bool) {
        ConvertByRegistry(value, type);
    }
}

}  // namespace

void ConvertArgument(StackSlot& value, const HostType& type) {
    if (value.IsNull()) return;
    if (type.IsPrimitive()) ConvertToPrimitive(value, type);
    else if (type.kind == TypeKind::Nullable) ConvertArgument(value, *type.Element());
    else if (type.kind == TypeKind::Delegate) CoerceLambdaToDelegate(value, type);
}

bool Fits(const StackSlot& value, const HostType& type) {
    if (value.IsNull() || type.kind == TypeKind::Object) return true;
    if (type.IsIntegral()) return value.IsInt() && IsWithin(value.i64, type.kind);
    if (type.IsFloating()) return value.IsFloat();
    if (type.kind == TypeKind::Nullable) return Fits(value, *type.Element());
    return TypeOf(value).Is(type) || (type.kind == TypeKind::Enum && value.IsInt()) || (type.TakesNull() && IsAbsent(value));
}

StackSlot Stored(StackSlot value, const HostType& type) {
    if (value.IsNull()) return DefaultOf(&type);
    ConvertArgument(value, type);
    if (!Fits(value, type))
        Raise("ArgumentException",
              fmt::format("A value of type {} cannot be used as {}.", TypeNameOf(value), type.shortName));
    if (type.kind == TypeKind::Enum && value.IsInt()) return FromValue(ToValue(value, *type.record));
    return Loaded(value, type);
}

StackSlot Loaded(const StackSlot& value, const HostType& type) {
    if (type.kind != TypeKind::Struct) return value;
    if (const auto* box = value.As<HostBox>()) return Make<HostBox>(*box->type, box->value);
    const auto* const tuple = value.As<TupleCell>();
    if (!tuple) return value;
    const auto copy = Make<TupleCell>(*tuple->type);
    copy->items = tuple->items;
    return copy;
}

StackSlot Owned(StackSlot value) { return value.IsShared() ? Loaded(value, *value.obj->type) : std::move(value); }

StackSlot DefaultOf(const HostType* type) {
    if (!type || type->TakesNull()) return {};
    if (type->kind == TypeKind::Bool) return StackSlot::FromBool(false);
    if (type->IsPrimitive()) {
        StackSlot zero = StackSlot::FromI32(0);
        ConvertToPrimitive(zero, *type);
        return zero;
    }
    if (!type->library) return type->record ? FromValue(type->record->Default()) : StackSlot();
    const auto tuple = Make<TupleCell>(*type);
    for (const HostType* element : type->arguments) tuple->items.push_back(DefaultOf(element));
    return tuple;
}

bool IsScriptTypeMatch(const HostType& expected, const StackSlot& value) {
    if (IsAbsent(value)) return false;
    if (expected.kind == TypeKind::Nullable) return IsScriptTypeMatch(*expected.Element(), value);
    if (expected.IsIntegral()) return value.IsInt() || value.tag == ValueTag::Char;
    return expected.IsFloating() ? value.IsFloat() : TypeOf(value).Is(expected);
}

int64_t Truncate(double number) {
    if (std::isnan(number)) return 0;
    return number >= 0x1p63 ? INT64_MAX : number <= -0x1p63 ? INT64_MIN : int64_t(number);
}

int64_t ToIndex(const StackSlot& value) {
    if (value.IsNull()) return 0;
    StackSlot whole = value.IsFloat() ? StackSlot::FromF64(std::nearbyint(value.f64)) : value;
    ConvertArgument(whole, *Builtin().int64);
    if (!whole.IsInt()) Raise("InvalidCastException", fmt::format("A value of type {} is no index.", TypeNameOf(value)));
    if (!IsWithin(whole.i64, TypeKind::Int32)) RaiseOverflow();
    return whole.i64;
}

}  // namespace game::scripting
