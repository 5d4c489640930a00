#include "engine/types/callback.h"
#include "engine/types/convert.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/cells.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/lambdas.h"

// Where values cross between scripts and C++.
namespace game::scripting {
namespace {

using engine::Kind;
using engine::Value;

template <class T> const T& Inside(const Value& value) { return *static_cast<const T*>(value.Data()); }

StackSlot ArrayFrom(const Value& list) {
    const engine::ListAccess& access = *list.Type()->AsList();
    const auto array = MakeArray(HostTypeOf(*list.Type()->Element()), access.Count(list.Data()));
    for (std::size_t i = 0; i < array->items.size(); i++) array->items[i] = FromValue(access.At(list.Data(), int(i)));
    return array;
}

Value ListFrom(const ListCell& items, const engine::TypeRecord& wanted) {
    Budget::Work(items.items.size() * 4);
    Value list = wanted.Default();
    wanted.AsList()->Resize(list.Own(), int(items.items.size()));
    for (std::size_t i = 0; i < items.items.size(); i++) {
        Budget::Work(0);
        if (const Value item = ToValue(items.items[i], *wanted.Element()); item.Type())
            wanted.AsList()->Set(list.Own(), int(i), item);
    }
    return list;
}

}  // namespace

ScriptValue::~ScriptValue() {
    const ScriptLock lock;
    slot = {};
}

void ScriptValue::Describe(engine::Type<ScriptValue>& t) {
    t.Name("VYRGames.Scripting.ScriptValue").Module("VYRGames.Scripting").Private();
    t.Method("ToString", [](const ScriptValue& value) {
        const ScriptLock lock;
        return Utf8Of(TextOf(value.slot));
    });
}

StackSlot FromValue(const Value& value) {
    if (value.IsNone()) return {};
    switch (value.Type()->GetKind()) {
        case Kind::Bool: return StackSlot::FromBool(Inside<bool>(value));
        case Kind::Char: return StackSlot::FromChar(Inside<char16_t>(value));
        case Kind::Int8: return StackSlot::FromI32(Inside<int8_t>(value));
        case Kind::Int16: return StackSlot::FromI32(Inside<int16_t>(value));
        case Kind::Int32: return StackSlot::FromI32(Inside<int32_t>(value));
        case Kind::Int64: return StackSlot::FromI64(Inside<int64_t>(value));
        case Kind::UInt8: return StackSlot::FromI32(Inside<uint8_t>(value));
        case Kind::UInt16: return StackSlot::FromI32(Inside<uint16_t>(value));
        case Kind::UInt32: return StackSlot::FromI64(Inside<uint32_t>(value));
        case Kind::UInt64: return StackSlot::FromI64(int64_t(Inside<uint64_t>(value)));
        case Kind::Float: return StackSlot::FromF32(Inside<float>(value));
        case Kind::Double: return StackSlot::FromF64(Inside<double>(value));
        case Kind::Text: Budget::Work(Inside<std::string>(value).size()); return MakeText(Inside<std::string>(value));
        case Kind::Type: return Make<TypeCell>(HostTypeOf(*Inside<const engine::TypeRecord*>(value)));
        case Kind::List: return ArrayFrom(value);
        case Kind::Callback: return DelegateFrom(value);
        case Kind::Class:
            if (const auto* own = value.As<ScriptValue>()) return own->slot;
            break;
        default: break;
    }
    return Make<HostBox>(HostTypeOf(*value.Type()), value);
}

Value ToValue(const StackSlot& value) {
    switch (value.tag) {
        case ValueTag::Null: return {};
        case ValueTag::Bool: return value.i64 != 0;
        case ValueTag::Char: return char16_t(value.i64);
        case ValueTag::I32: return int32_t(value.i64);
        case ValueTag::I64: return value.i64;
        case ValueTag::F32: return float(value.f64);
        case ValueTag::F64: return value.f64;
        case ValueTag::Object: break;
    }
    if (const auto* box = value.As<HostBox>()) return box->value;
    if (value.As<TextCell>()) return Utf8Of(value);
    if (const auto* type = value.As<TypeCell>(); type && type->value->record) return *type->value->record;
    return engine::ValueOf(std::make_shared<ScriptValue>(value));
}

Value ToValue(const StackSlot& value, const engine::TypeRecord& wanted) {
    const Kind kind = wanted.GetKind();
    if (value.IsNull()) return {};
    if (kind == Kind::Optional) return ToValue(value, *wanted.Element());
    if (kind == Kind::Callback && value.As<DelegateCell>()) return CallbackFrom(value, wanted);
    if (kind == Kind::List && value.As<ListCell>() && wanted.AsList()) return ListFrom(*value.As<ListCell>(), wanted);
    if (kind == Kind::UInt64 && value.IsInt()) return uint64_t(value.i64);

    Value plain = ToValue(value);
    const bool isNumber = (kind >= Kind::Int8 && kind <= Kind::Double) || kind == Kind::Enum;
    if (plain.Type() == &wanted || !isNumber || !value.IsNumeric()) return plain;
    return engine::Convert(plain, wanted).value_or(plain);
}

}  // namespace game::scripting
