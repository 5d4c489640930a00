#include <cmath>

#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/cells.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/lambdas.h"
#include "game/scripting/vm/program.h"
#include "game/scripting/vm/text_builder.h"

// The text, equality, hash and order of any value. Tuples can hold themselves, so their depth and work are counted.
namespace game::scripting {
namespace {

StackSlot TextOfTuple(const TupleCell& tuple) {
    const Budget::Nested nested;
    const bool isPair = tuple.type->shortName.starts_with("KeyValuePair");
    TextBuilder text;
    text.Append(isPair ? u"[" : u"(");
    for (const StackSlot& item : tuple.items) {
        if (&item != tuple.items.data()) text.Append(u", ");
        text.Append(item);
    }
    text.Append(isPair ? u"]" : u")");
    return text.Finish();
}

template <class T> int Order(T a, T b) { return (a > b) - (a < b); }

int OrderNumbers(double a, double b) {
    return std::isnan(a) || std::isnan(b) ? Order(!std::isnan(a), !std::isnan(b)) : Order(a, b);
}

}  // namespace

StackSlot TextOf(const StackSlot& value) {
    if (value.tag == ValueTag::Char) return MakeText(std::u16string(1, char16_t(value.i64)));
    if (!value.IsObject()) return MakeText(ToValue(value).Text());
    switch (value.obj->kind) {
        case CellKind::Text: return value;
        case CellKind::Box: return MakeText(value.As<HostBox>()->value.Text());
        case CellKind::Type: return MakeText(value.As<TypeCell>()->value->name);
        case CellKind::Object: return MakeText(value.As<ScriptObject>()->classOf->name);
        case CellKind::Event: return MakeText(value.As<HostEventRef>()->event->name);
        case CellKind::Tuple: return TextOfTuple(*value.As<TupleCell>());
        case CellKind::Builder: return value.As<BuilderCell>()->builder.Copy();
        case CellKind::Exception:
            return ConcatStrings(MakeText(value.obj->type->name + ": "), value.As<ExceptionCell>()->message);
        default: return MakeText(value.obj->type->name);
    }
}

bool IsAbsent(const StackSlot& value) {
    const auto* const box = value.As<HostBox>();
    return box ? box->value.IsNone() : value.IsNull();
}

bool ItemsEqual(const StackSlot& a, const StackSlot& b) {
    if (a.IsInt() && b.IsInt()) return a.i64 == b.i64;
    if (a.IsFloat() && b.IsFloat()) return OrderNumbers(a.f64, b.f64) == 0;
    if (a.tag != b.tag) return false;
    if (a.IsNull() || a.i64 == b.i64) return true;
    if (!a.IsObject() || a.obj->kind != b.obj->kind) return false;
    switch (a.obj->kind) {
        case CellKind::Text: {
            const HeapText &first = a.As<TextCell>()->text, &second = b.As<TextCell>()->text;
            if (first.size() == second.size()) Budget::Work(first.size() / 4);
            return first == second;
        }
        case CellKind::Box: return a.As<HostBox>()->value == b.As<HostBox>()->value;
        case CellKind::Type: return a.As<TypeCell>()->value == b.As<TypeCell>()->value;
        case CellKind::Lambda:
        case CellKind::Delegate: return SameLambda(a, b);
        case CellKind::Tuple: {
            const Budget::Nested nested;
            Budget::Work(16);
            return std::ranges::equal(a.As<TupleCell>()->items, b.As<TupleCell>()->items, ItemsEqual);
        }
        default: return false;
    }
}

std::size_t HashOf(const StackSlot& value) {
    if (value.IsNull()) return 0;
    if (value.IsFloat()) return std::isnan(value.f64) ? 1 : std::hash<double>()(value.f64);
    if (!value.IsObject()) return std::size_t(value.i64);
    switch (value.obj->kind) {
        case CellKind::Text:
            Budget::Work(value.As<TextCell>()->text.size());
            return std::hash<std::u16string_view>()(value.As<TextCell>()->text);
        case CellKind::Box: return value.As<HostBox>()->value.Hash();
        case CellKind::Type: return value.As<TypeCell>()->value->id;
        case CellKind::Lambda:
        case CellKind::Delegate: return 2;
        case CellKind::Tuple: {
            const Budget::Nested nested;
            Budget::Work(16);
            std::size_t hash = 0;
            for (const StackSlot& item : value.As<TupleCell>()->items) hash = hash * 1'000'003 + HashOf(item);
            return hash;
        }
        default: return std::hash<std::string_view>()({reinterpret_cast<const char*>(&value.obj), sizeof value.i64});
    }
}

int CompareValues(const StackSlot& a, const StackSlot& b) {
    if (a.IsInt() && b.IsInt()) return Order(a.i64, b.i64);
    if (a.IsNumeric() && b.IsNumeric()) return OrderNumbers(a.AsDoubleUnchecked(), b.AsDoubleUnchecked());
    if (a.tag == b.tag && (a.tag == ValueTag::Bool || a.tag == ValueTag::Char)) return Order(a.i64, b.i64);
    if (auto *first = a.As<TextCell>(), *second = b.As<TextCell>(); first && (second || b.IsNull())) {
        Budget::Work(first->text.size());
        return second ? Order(first->text.compare(second->text), 0) : 1;
    }
    if (auto *first = a.As<HostBox>(), *second = b.As<HostBox>(); first && second)
        if (const std::partial_ordering order = first->value <=> second->value; order != std::partial_ordering::unordered)
            return (order > 0) - (order < 0);
    if (auto *first = a.As<TupleCell>(), *second = b.As<TupleCell>();
        first && second && first->items.size() == second->items.size()) {
        const Budget::Nested nested;
        Budget::Work(16);
        for (std::size_t i = 0; i < first->items.size(); i++)
            if (const int order = CompareValues(first->items[i], second->items[i])) return order;
        return 0;
    }
    Fail("Cannot compare {} and {}", TypeNameOf(a), TypeNameOf(b));
}

}  // namespace game::scripting
