#include <array>
#include <bit>
#include <functional>

#include "game/scripting/sandbox/object_gate.h"
#include "game/scripting/vm/dynamic.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/machine.h"
#include "game/scripting/vm/operators.h"

// One function for each instruction. It handles numbers and cached look-ups itself, and calls a general form for all else.
// No variable with a destructor may be alive where a function goes on to the next one. The address sanitizer wants its own
// stack frames, which this calling convention cannot have; what the functions call is watched as usual.
#define STEP(name) \
    __attribute__((preserve_none, no_sanitize("address"))) void name(const Instruction* at, StackSlot* r, Machine& m)
#define LONG_STEP(name) [[gnu::noinline]] STEP(name)
#define GO_ON [[clang::musttail]] return at->run(at, r, m)
// Goes on in the general form of the same instruction. The short form does without a call, and so without a frame on the
// stack: scripts take a sixth less time.
#define OTHERWISE(name) [[clang::musttail]] return name(at, r, m)
#define NEXT   \
    do {       \
        at++;  \
        GO_ON; \
    } while (false)

namespace game::scripting {
namespace {

// ---- Registers

void Put(StackSlot& to, ValueTag tag, int64_t bits) {
    if (to.IsObject()) [[unlikely]]
        to = {};
    to.tag = tag;
    to.i64 = bits;
}
void PutReal(StackSlot& to, double number) { Put(to, ValueTag::F64, std::bit_cast<int64_t>(number)); }
void Put(StackSlot& to, const StackSlot& from) {
    if (from.IsObject()) to = from;
    else Put(to, from.tag, from.i64);
}

// Frees a value that an instruction has used up, unless it is a local.
void Discard(StackSlot* r, uint16_t number, const Machine& m) {
    if (number >= m.frame.chunk->localCount) r[number] = {};
}

const Chunk& ChunkOf(const Machine& m) { return *m.frame.chunk; }
template <class T> const T& ConstantOf(const Machine& m, uint16_t number) {
    return std::get<T>(ChunkOf(m).constants[number]);
}

// These overwrite a slot whose old value needs no freeing.
void Fill(StackSlot& to, ValueTag tag, int64_t bits) { to.tag = tag, to.i64 = bits; }
void Fill(StackSlot& to, const StackSlot& from) { std::construct_at(&to, from); }

LONG_STEP(CopyAny) {
    Put(r[at->a], r[at->b]);
    NEXT;
}
STEP(Copy) {
    if (r[at->a].IsObject()) OTHERWISE(CopyAny);
    Fill(r[at->a], r[at->b]);
    NEXT;
}
STEP(Take) {
    r[at->a] = std::move(r[at->b]);
    NEXT;
}
[[gnu::noinline]] void OwnObject(const Instruction* at, StackSlot* r, const Machine& m) {
    const bool isLocal = at->b < m.frame.chunk->localCount && at->a != at->b;
    StackSlot value = isLocal ? r[at->b] : std::move(r[at->b]);
    r[at->a] = Owned(std::move(value));
}
STEP(Own) {
    if (r[at->b].IsObject()) OwnObject(at, r, m);
    else Put(r[at->a], r[at->b].tag, r[at->b].i64);
    NEXT;
}
LONG_STEP(LoadOverAny) {
    Put(r[at->a], ValueTag(at->b), at->more.whole);
    NEXT;
}
STEP(Load) {
    if (r[at->a].IsObject()) OTHERWISE(LoadOverAny);
    Fill(r[at->a], ValueTag(at->b), at->more.whole);
    NEXT;
}
STEP(LoadCell) {
    r[at->a] = ConstantOf<StackSlot>(m, at->b);
    NEXT;
}
STEP(Drop) {
    if (r[at->a].IsObject()) r[at->a] = {};
    NEXT;
}

// ---- Operators

[[gnu::noinline]] void Operate(const Instruction* at, StackSlot* r, const Machine& m, OpCode op, const StackSlot& right) {
    m.at = at;
    StackSlot result = BinaryOperation(op, r[at->b], right);
    Discard(r, at->b, m);
    r[at->a] = std::move(result);
}
[[gnu::noinline]] void OperateOnTwo(const Instruction* at, StackSlot* r, const Machine& m, OpCode op) {
    const StackSlot right = r[at->c];
    Discard(r, at->c, m);
    Operate(at, r, m, op, right);
}
[[gnu::noinline]] void OperateOnOne(const Instruction* at, StackSlot* r, const Machine& m, OpCode op) {
    m.at = at;
    StackSlot result = UnaryOperation(op, r[at->b]);
    Discard(r, at->b, m);
    r[at->a] = std::move(result);
}

constexpr OpCode operator+(OpCode op, int more) { return OpCode(int(op) + more); }

// Converts between the numbers that scripts use most. False: the general form must do it.
bool Convert(StackSlot& to, const StackSlot& from, TypeKind kind) {
    switch (kind) {
        case TypeKind::Int32:
            if (!from.IsInt() || !std::in_range<int32_t>(from.i64)) return false;
            Put(to, ValueTag::I32, from.i64);
            return true;
        case TypeKind::Int64:
            if (!from.IsInt()) return false;
            Put(to, ValueTag::I64, from.i64);
            return true;
        case TypeKind::Double:
            if (!from.IsNumeric()) return false;
            PutReal(to, from.AsDoubleUnchecked());
            return true;
        case TypeKind::Single:
            if (!from.IsFloat()) return false;
            Put(to, ValueTag::F32, std::bit_cast<int64_t>(double(float(from.f64))));
            return true;
        case TypeKind::Bool:
            if (from.tag != ValueTag::Bool) return false;
            Put(to, from.tag, from.i64);
            return true;
        default: return false;
    }
}
[[gnu::noinline]] void ConvertResult(const Instruction* at, StackSlot* r, const Machine& m) {
    m.at = at;
    StackSlot value = std::move(r[at->a]);
    ConvertArgument(value, *ConstantOf<const HostType*>(m, at->d));
    r[at->a] = std::move(value);
}
// `to` is Void if the result isn't converted
template <TypeKind to> void Complete(const Instruction* at, StackSlot* r, const Machine& m) {
    if constexpr (to != TypeKind::Void)
        if (!Convert(r[at->a], r[at->a], to)) ConvertResult(at, r, m);
}

// These store the most frequent kinds of results: whole numbers, and reals of 64 bits. False: the general form must do it.
template <TypeKind to> bool FillWhole(StackSlot& a, int64_t result, bool narrow) {
    if (narrow) result = int32_t(result);
    if (a.IsObject() || (to == TypeKind::Int32 && !std::in_range<int32_t>(result))) return false;
    if constexpr (to == TypeKind::Double) Fill(a, ValueTag::F64, std::bit_cast<int64_t>(double(result)));
    else Fill(a, to == TypeKind::Int32 || (to == TypeKind::Void && narrow) ? ValueTag::I32 : ValueTag::I64, result);
    return true;
}
template <TypeKind to> bool FillReal(StackSlot& a, double result) {
    if (a.IsObject() || (to != TypeKind::Void && to != TypeKind::Double)) return false;
    Fill(a, ValueTag::F64, std::bit_cast<int64_t>(result));
    return true;
}

// Two 32-bit numbers give a 32-bit result, any other pair of whole numbers one of 64 bits.
template <int operation, TypeKind to> LONG_STEP(CalculateAny) {
    constexpr OpCode op = OpCode::Add + operation;
    const StackSlot &b = r[at->b], &c = r[at->c];
    if (b.IsInt() && c.IsInt()) {
        const int64_t result = IntegerArithmetic(op, b.i64, c.i64);
        const bool narrow = b.tag == ValueTag::I32 && c.tag == ValueTag::I32;
        Put(r[at->a], narrow ? ValueTag::I32 : ValueTag::I64, narrow ? int32_t(result) : result);
    } else if (b.IsNumeric() && c.IsNumeric()) {
        PutReal(r[at->a], FloatArithmetic(op, b.AsDoubleUnchecked(), c.AsDoubleUnchecked()));
    } else {
        OperateOnTwo(at, r, m, op);
    }
    Complete<to>(at, r, m);
    NEXT;
}
template <int operation, TypeKind to = TypeKind::Void> STEP(Calculate) {
    constexpr OpCode op = OpCode::Add + operation;
    const StackSlot &b = r[at->b], &c = r[at->c];
    if (b.IsInt() && c.IsInt()) {
        const bool narrow = b.tag == ValueTag::I32 && c.tag == ValueTag::I32;
        if (FillWhole<to>(r[at->a], IntegerArithmetic(op, b.i64, c.i64), narrow)) NEXT;
    } else if (op != OpCode::Rem && b.tag == ValueTag::F64 && c.tag == ValueTag::F64) {
        if (FillReal<to>(r[at->a], FloatArithmetic(op, b.f64, c.f64))) NEXT;
    }
    OTHERWISE((CalculateAny<operation, to>));
}
template <int operation, TypeKind to> LONG_STEP(CalculateAnyWhole) {
    constexpr OpCode op = OpCode::Add + operation;
    const StackSlot& b = r[at->b];
    if (b.IsInt()) Put(r[at->a], ValueTag::I64, IntegerArithmetic(op, b.i64, at->more.whole));
    else if (b.IsFloat()) PutReal(r[at->a], FloatArithmetic(op, b.f64, double(at->more.whole)));
    else Operate(at, r, m, op, StackSlot::FromI64(at->more.whole));
    Complete<to>(at, r, m);
    NEXT;
}
template <int operation, TypeKind to = TypeKind::Void> STEP(CalculateWhole) {
    constexpr OpCode op = OpCode::Add + operation;
    const StackSlot& b = r[at->b];
    const int64_t c = at->more.whole;
    if (op >= OpCode::Div) [[assume(c != 0 && c != -1)]];  // the linker makes sure of that
    if (b.IsInt() && FillWhole<to>(r[at->a], IntegerArithmetic(op, b.i64, c), false)) NEXT;
    OTHERWISE((CalculateAnyWhole<operation, to>));
}
template <int operation, TypeKind to> LONG_STEP(CalculateAnyReal) {
    constexpr OpCode op = OpCode::Add + operation;
    const StackSlot& b = r[at->b];
    if (b.IsNumeric()) PutReal(r[at->a], FloatArithmetic(op, b.AsDoubleUnchecked(), at->more.real));
    else Operate(at, r, m, op, StackSlot::FromF64(at->more.real));
    Complete<to>(at, r, m);
    NEXT;
}
template <int operation, TypeKind to = TypeKind::Void> STEP(CalculateReal) {
    constexpr OpCode op = OpCode::Add + operation;
    const StackSlot& b = r[at->b];
    if (op != OpCode::Rem && b.tag == ValueTag::F64 && FillReal<to>(r[at->a], FloatArithmetic(op, b.f64, at->more.real)))
        NEXT;
    OTHERWISE((CalculateAnyReal<operation, to>));
}
template <int by> LONG_STEP(CountAny) {
    OperateOnOne(at, r, m, by > 0 ? OpCode::Inc : OpCode::Dec);
    NEXT;
}
template <int by> STEP(Count) {
    const StackSlot& b = r[at->b];
    if (b.IsInt() && FillWhole<TypeKind::Void>(r[at->a], IntegerArithmetic(OpCode::Add, b.i64, by), b.tag == ValueTag::I32))
        NEXT;
    OTHERWISE(CountAny<by>);
}
STEP(Not) {
    if (r[at->b].tag == ValueTag::Bool) Put(r[at->a], ValueTag::Bool, !r[at->b].i64);
    else OperateOnOne(at, r, m, OpCode::Not);
    NEXT;
}
STEP(Unary) {
    OperateOnOne(at, r, m, OpCode(at->d));
    NEXT;
}
STEP(Binary) {
    OperateOnTwo(at, r, m, OpCode(at->d));
    NEXT;
}

template <int comparison, class T> bool Holds(T a, T b) {
    constexpr std::tuple<std::equal_to<>, std::not_equal_to<>, std::less<>, std::less_equal<>, std::greater<>,
                         std::greater_equal<>>
        kAll;
    return std::get<std::size_t(comparison)>(kAll)(a, b);
}
[[gnu::noinline]] bool Ask(const Instruction* at, StackSlot* r, const Machine& m, OpCode op, const StackSlot& right) {
    m.at = at;
    const StackSlot answer = BinaryOperation(op, r[at->b], right);
    Discard(r, at->b, m);
    return ExpectBool(answer);
}
[[gnu::noinline]] bool AskTwo(const Instruction* at, StackSlot* r, const Machine& m, OpCode op) {
    const StackSlot right = r[at->c];
    Discard(r, at->c, m);
    return Ask(at, r, m, op, right);
}
template <int comparison> bool Compares(const Instruction* at, StackSlot* r, const Machine& m) {
    const StackSlot &b = r[at->b], &c = r[at->c];
    if (b.IsInt() && c.IsInt()) return Holds<comparison>(b.i64, c.i64);
    if (b.IsNumeric() && c.IsNumeric() && !std::isunordered(b.AsDoubleUnchecked(), c.AsDoubleUnchecked()))
        return Holds<comparison>(b.AsDoubleUnchecked(), c.AsDoubleUnchecked());
    return AskTwo(at, r, m, OpCode::Eq + comparison);
}
template <int comparison> bool ComparesWhole(const Instruction* at, StackSlot* r, const Machine& m) {
    const StackSlot& b = r[at->b];
    const int64_t c = int16_t(at->c);
    if (b.IsInt()) return Holds<comparison>(b.i64, c);
    if (b.IsFloat() && !std::isnan(b.f64)) return Holds<comparison>(b.f64, double(c));
    return Ask(at, r, m, OpCode::Eq + comparison, StackSlot::FromI64(c));
}
template <int comparison> STEP(Compare) {
    Put(r[at->a], ValueTag::Bool, Compares<comparison>(at, r, m));
    NEXT;
}

// ---- Jumps

const Instruction* Go(const Instruction* at, const Machine& m) {
    if ((Budget::fuel -= at->more.way.cost) < 0) [[unlikely]] {
        m.at = at;
        Budget::CheckBudget();
    }
    return at + at->more.way.to;
}

LONG_STEP(JumpAtLimit) {
    m.at = at;
    Budget::CheckBudget();
    at += at->more.way.to;
    GO_ON;
}
#define TAKE_WAY                                                  \
    do {                                                          \
        if ((Budget::fuel -= at->more.way.cost) < 0) [[unlikely]] \
            OTHERWISE(JumpAtLimit);                               \
        at += at->more.way.to;                                    \
        GO_ON;                                                    \
    } while (false)

STEP(Jump) { TAKE_WAY; }
template <int comparison> LONG_STEP(JumpIfAny) {
    at = Compares<comparison % 6>(at, r, m) == (comparison < 6) ? Go(at, m) : at + 1;
    GO_ON;
}
template <int comparison> STEP(JumpIf) {  // `comparison` from 6 on: jumps if it does not hold
    const StackSlot &b = r[at->b], &c = r[at->c];
    if (!b.IsInt() || !c.IsInt()) OTHERWISE(JumpIfAny<comparison>);
    if (Holds<comparison % 6>(b.i64, c.i64) != (comparison < 6)) NEXT;
    TAKE_WAY;
}
template <int comparison> LONG_STEP(JumpIfAnyWhole) {
    at = ComparesWhole<comparison % 6>(at, r, m) == (comparison < 6) ? Go(at, m) : at + 1;
    GO_ON;
}
template <int comparison> STEP(JumpIfWhole) {
    const StackSlot& b = r[at->b];
    if (!b.IsInt()) OTHERWISE(JumpIfAnyWhole<comparison>);
    if (Holds<comparison % 6>(b.i64, int64_t(int16_t(at->c))) != (comparison < 6)) NEXT;
    TAKE_WAY;
}
// The end of most loops: b grows by 1 before it is compared.
template <int comparison> LONG_STEP(CountAndJumpIfAny) {
    OperateOnOne(at, r, m, OpCode::Inc);
    at = Compares<comparison>(at, r, m) ? Go(at, m) : at + 1;
    GO_ON;
}
template <int comparison> STEP(CountAndJumpIf) {
    StackSlot& b = r[at->b];
    const StackSlot& c = r[at->c];
    if (!b.IsInt() || !c.IsInt()) OTHERWISE(CountAndJumpIfAny<comparison>);
    FillWhole<TypeKind::Void>(b, IntegerArithmetic(OpCode::Add, b.i64, 1), b.tag == ValueTag::I32);
    if (!Holds<comparison>(b.i64, c.i64)) NEXT;
    TAKE_WAY;
}
template <bool wanted> STEP(JumpIfBool) {
    const StackSlot& a = r[at->a];
    at = (a.tag == ValueTag::Bool ? a.i64 != 0 : ExpectBool(a)) == wanted ? Go(at, m) : at + 1;
    GO_ON;
}

// ---- Conversions

[[gnu::noinline]] void ConvertAny(const Instruction* at, StackSlot* r, const Machine& m) {
    m.at = at;
    StackSlot value = r[at->b];
    Discard(r, at->b, m);
    ConvertArgument(value, *ConstantOf<const HostType*>(m, at->c));
    r[at->a] = std::move(value);
}
template <TypeKind kind> STEP(CastTo) {
    if (!Convert(r[at->a], r[at->b], kind)) ConvertAny(at, r, m);
    NEXT;
}
STEP(CastToOther) {
    if (!Convert(r[at->a], r[at->b], ConstantOf<const HostType*>(m, at->c)->kind)) ConvertAny(at, r, m);
    NEXT;
}

// ---- Members

const ScriptField* KnownField(const ScriptObject* object, const InlineCache& cache) {
    const InlineCache::Entry& known = cache.newest;
    return object && object->classOf->id == known.receiverType && known.field && !known.field->isStatic ? known.field
                                                                                                        : nullptr;
}

[[gnu::noinline]] void LoadAnyMember(const Instruction* at, StackSlot* r, const Machine& m) {
    m.at = at;
    const StackSlot receiver = r[at->b];
    r[at->a] = LoadMember(receiver, ConstantOf<std::string>(m, at->d), ChunkOf(m).caches[at->c]);
}
LONG_STEP(LoadAnyField) {
    const auto* const object = r[at->b].As<ScriptObject>();
    if (const ScriptField* field = KnownField(object, ChunkOf(m).caches[at->c]))
        Put(r[at->a], object->fields[std::size_t(field->slot)]);
    else LoadAnyMember(at, r, m);
    NEXT;
}
STEP(LoadField) {
    const auto* const object = r[at->b].As<ScriptObject>();
    const ScriptField* const field = KnownField(object, ChunkOf(m).caches[at->c]);
    if (!field || r[at->a].IsObject()) OTHERWISE(LoadAnyField);
    Fill(r[at->a], object->fields[std::size_t(field->slot)]);
    NEXT;
}

StackSlot TakeOrCopy(StackSlot& value, bool take) { return take ? std::move(value) : value; }

[[gnu::noinline]] void StoreAnyMember(const Instruction* at, StackSlot* r, const Machine& m) {
    m.at = at;
    InlineCache& cache = ChunkOf(m).caches[at->c];
    const StackSlot receiver = r[at->a];
    StackSlot value = TakeOrCopy(r[at->b], at->more.whole);
    auto* const object = receiver.As<ScriptObject>();
    if (const ScriptField* field = KnownField(object, cache)) StoreField(*object, *field, std::move(value));
    else StoreMember(receiver, ConstantOf<std::string>(m, at->d), cache, value);
}
LONG_STEP(StoreAnyField) {
    auto* const object = r[at->a].As<ScriptObject>();
    const ScriptField* const field = KnownField(object, ChunkOf(m).caches[at->c]);
    if (!field || r[at->b].IsObject() || !field->declaredType ||
        !Convert(object->fields[std::size_t(field->slot)], r[at->b], field->declaredType->kind))
        StoreAnyMember(at, r, m);
    NEXT;
}

bool IsOf(TypeKind kind, ValueTag tag) {
    return (tag == ValueTag::F64 && kind == TypeKind::Double) || (tag == ValueTag::I64 && kind == TypeKind::Int64) ||
           (tag == ValueTag::I32 && kind == TypeKind::Int32);
}
STEP(StoreField) {
    auto* const object = r[at->a].As<ScriptObject>();
    const ScriptField* const field = KnownField(object, ChunkOf(m).caches[at->c]);
    const StackSlot& value = r[at->b];
    if (!field || !field->declaredType || !IsOf(field->declaredType->kind, value.tag)) OTHERWISE(StoreAnyField);
    Fill(object->fields[std::size_t(field->slot)], value.tag, value.i64);
    NEXT;
}

// An element of an array, if the index is within it.
StackSlot* ElementOf(const StackSlot& list, const StackSlot& index) {
    auto* const array = list.As<ListCell>();
    const bool isWithin =
        array && array->type->kind == TypeKind::Array && index.IsInt() && uint64_t(index.i64) < array->items.size();
    return isWithin ? &array->items[std::size_t(index.i64)] : nullptr;
}

[[gnu::noinline]] void LoadAnyElement(const Instruction* at, StackSlot* r, const Machine& m) {
    m.at = at;
    const StackSlot receiver = r[at->b];
    StackSlot index = r[at->c];
    Discard(r, at->c, m);
    r[at->a] = GetIndexed(receiver, {&index, 1}, ChunkOf(m).caches[at->d]);
}
bool IsLoaded(const StackSlot& element) {  // whether it can be copied as it is
    return !element.IsObject() || element.As<ScriptObject>() || element.As<TextCell>();
}
LONG_STEP(LoadAnyIndexed) {
    const StackSlot* const element = ElementOf(r[at->b], r[at->c]);
    if (!element || !IsLoaded(*element)) LoadAnyElement(at, r, m);
    else Put(r[at->a], *element);
    NEXT;
}
STEP(LoadIndexed) {
    const StackSlot* const element = ElementOf(r[at->b], r[at->c]);
    if (!element || r[at->a].IsObject() || !IsLoaded(*element)) OTHERWISE(LoadAnyIndexed);
    Fill(r[at->a], *element);
    NEXT;
}

[[gnu::noinline]] void StoreAnyElement(const Instruction* at, StackSlot* r, const Machine& m) {
    m.at = at;
    StackSlot arguments[] = {r[at->b], TakeOrCopy(r[at->c], at->more.whole)};
    Discard(r, at->b, m);
    SetIndexed(r[at->a], arguments, ChunkOf(m).caches[at->d]);
}
LONG_STEP(StoreAnyIndexed) {
    StackSlot* const element = ElementOf(r[at->a], r[at->b]);
    if (!element || !Convert(*element, r[at->c], r[at->a].As<ListCell>()->Element().kind)) StoreAnyElement(at, r, m);
    NEXT;
}

STEP(StoreIndexed) {
    StackSlot* const element = ElementOf(r[at->a], r[at->b]);
    const StackSlot& value = r[at->c];
    if (!element || !IsOf(r[at->a].As<ListCell>()->Element().kind, value.tag)) OTHERWISE(StoreAnyIndexed);
    Fill(*element, value.tag, value.i64);
    NEXT;
}

STEP(LoadStatic) {
    Put(r[at->a], ConstantOf<const ScriptType*>(m, at->c)->staticFieldValues[at->b]);
    NEXT;
}

// ---- Calls

STEP(StackStep) {
    m.at = at;
    RunStackStep(OpCode(at->b), ChunkOf(m).code.data() + at->more.operands, r + at->a, m);
    NEXT;
}

STEP(CallMethod) {
    StackSlot* const receiver = r + at->a;
    const InlineCache::Entry& known = ChunkOf(m).caches[at->c].newest;
    const auto* const object = receiver->As<ScriptObject>();
    if (object && known.direct && known.receiverType == object->classOf->id && m.Enter(at, receiver, at->b + 1u, known)) {
        r = receiver;
        at = ChunkOf(m).linked.data();
        GO_ON;
    }
    m.at = at;
    RunStackStep(OpCode::CallInstanceDynamic, ChunkOf(m).code.data() + at->more.operands, receiver + at->b + 1, m);
    NEXT;
}
STEP(CallFunction) {
    // the only entry, since a function always has the same receiver
    const InlineCache::Entry& known = ChunkOf(m).caches[at->c].newest;
    if (known.direct && m.Enter(at, r + at->a, at->b, known)) {
        r += at->a;
        at = ChunkOf(m).linked.data();
        GO_ON;
    }
    m.at = at;
    RunStackStep(OpCode::CallScriptStatic, ChunkOf(m).code.data() + at->more.operands, r + at->a + at->b, m);
    NEXT;
}

// Returns from a call: the result goes where the first argument was, which is register 0 of the called method.
[[gnu::always_inline]] inline void Finish(const Instruction* at, StackSlot* r, const Machine& m, StackSlot result) {
    if (MustWiden(result, m.frame.method->returnType)) ConvertArgument(result, *m.frame.method->returnType);
    for (uint16_t i = 0; i < at->a; i++)
        if (r[i].IsObject()) r[i] = {};
    *r = std::move(result);
}
[[gnu::always_inline]] inline bool ReturnWith(const Instruction* at, StackSlot* r, Machine& m, StackSlot&& result) {
    Budget::fuel -= at->more.way.cost;
    if (Machine::handlers.size() != m.frame.firstHandler) Machine::handlers.resize(m.frame.firstHandler);
    const bool isOutermost = Budget::depth == m.outermost;
    if (isOutermost) m.result = std::move(result);
    else Finish(at, r, m, std::move(result));
    return isOutermost;
}
STEP(Return) {
    if (ReturnWith(at, r, m, std::move(r[at->b]))) return;
    at = m.Leave();
    r = m.frame.registers;
    NEXT;
}
STEP(ReturnNull) {
    if (ReturnWith(at, r, m, {})) return;
    at = m.Leave();
    r = m.frame.registers;
    NEXT;
}

// ---- Exceptions

STEP(BeginTry) {
    const int32_t position = int32_t(at - ChunkOf(m).linked.data()) + at->more.way.to;
    Machine::handlers.push_back({position, at->a == kNone ? nullptr : ConstantOf<const HostType*>(m, at->a)});
    NEXT;
}
STEP(EndTry) {
    Machine::handlers.pop_back();
    NEXT;
}

// The handler of a script whose budget is used up does not get to run.
[[gnu::noinline]] const Instruction* Raise(StackSlot& thrown, Machine& m) {
    const StackSlot exception = ExceptionOf(std::exchange(thrown, {}));
    const Instruction* const handler = m.FindHandler(exception);
    if (!handler) Throw(exception);
    if (Budget::fuel < 0) Budget::CheckBudget();
    return handler;
}
STEP(Throw) {
    m.at = at;
    at = Raise(r[at->a], m);
    GO_ON;
}

// ---- The table of all functions

using Table = std::array<Handler, std::size_t(Step::Count)>;

template <std::size_t... i> constexpr void FillFamilies(Table& all, std::index_sequence<i...>) {
    const auto set = [&](Step first, std::size_t number, Handler handler) { all[std::size_t(first) + number] = handler; };
    const auto calculate = [&]<TypeKind to>(Step first) {
        ((i < 5 ? set(first, i, Calculate<i % 5, to>) : void()), ...);
        ((i < 5 ? set(first, i + 5, CalculateWhole<i % 5, to>) : void()), ...);
        ((i < 5 ? set(first, i + 10, CalculateReal<i % 5, to>) : void()), ...);
    };
    calculate.template operator()<TypeKind::Void>(Step::Add);
    calculate.template operator()<TypeKind::Int32>(Step::CalculateTo);
    calculate.template operator()<TypeKind::Int64>(Step(int(Step::CalculateTo) + 15));
    calculate.template operator()<TypeKind::Double>(Step(int(Step::CalculateTo) + 30));
    ((i < 6 ? set(Step::Compare, i, Compare<i % 6>) : void()), ...);
    ((i < 6 ? set(Step::CountAndJumpIf, i, CountAndJumpIf<i % 6>) : void()), ...);
    (set(Step::JumpIf, i, JumpIf<i>), ...);
    (set(Step::JumpIfWhole, i, JumpIfWhole<i>), ...);
}

constexpr Table kHandlers = [] {
    Table all{};
    FillFamilies(all, std::make_index_sequence<12>());
    const std::pair<Step, Handler> others[] = {
        {Step::Copy, Copy},
        {Step::Take, Take},
        {Step::Own, Own},
        {Step::Load, Load},
        {Step::LoadCell, LoadCell},
        {Step::Drop, Drop},
        {Step::Binary, Binary},
        {Step::Inc, Count<1>},
        {Step::Dec, Count<-1>},
        {Step::Not, Not},
        {Step::Unary, Unary},
        {Step::CastToInt32, CastTo<TypeKind::Int32>},
        {Step::CastToInt64, CastTo<TypeKind::Int64>},
        {Step::CastToDouble, CastTo<TypeKind::Double>},
        {Step::CastToOther, CastToOther},
        {Step::LoadField, LoadField},
        {Step::LoadIndexed, LoadIndexed},
        {Step::LoadStatic, LoadStatic},
        {Step::StoreField, StoreField},
        {Step::StoreIndexed, StoreIndexed},
        {Step::JumpIfTrue, JumpIfBool<true>},
        {Step::JumpIfFalse, JumpIfBool<false>},
        {Step::Jump, Jump},
        {Step::CallMethod, CallMethod},
        {Step::CallFunction, CallFunction},
        {Step::Return, Return},
        {Step::ReturnNull, ReturnNull},
        {Step::BeginTry, BeginTry},
        {Step::EndTry, EndTry},
        {Step::Throw, Throw},
        {Step::StackStep, StackStep},
    };
    for (const auto& [step, handler] : others) all[std::size_t(step)] = handler;
    return all;
}();

}  // namespace

Handler HandlerOf(Step step) { return kHandlers[std::size_t(step)]; }

}  // namespace game::scripting
