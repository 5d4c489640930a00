#pragma once

#include <cstdint>
#include <span>
#include <utility>

#include "game/scripting/vm/heap.h"

namespace VYRGames::Scripting::VirtualMachine {

enum class ValueTag : uint8_t { Null, Bool, I32, I64, F32, F64, Object, Char };

// Any value of a script. Integers of other widths travel as I32 or I64. An Object slot is never empty.
struct StackSlot {
    ValueTag Tag = ValueTag::Null;
    union {
        int64_t I64 = 0;  // Bool, Char, I32 and I64
        double F64;       // F32 too
        Cell* Obj;
    };

    constexpr StackSlot() = default;
    explicit StackSlot(Cell* cell) : Tag(ValueTag::Object), Obj(cell) { cell->holders_++; }
    StackSlot(const StackSlot& other) : Tag(other.Tag), I64(other.I64) {
        if (IsObject()) Obj->holders_++;
    }
    StackSlot(StackSlot&& other) noexcept : Tag(std::exchange(other.Tag, ValueTag::Null)), I64(other.I64) {}
    StackSlot& operator=(StackSlot other) noexcept {  // the old value goes last: it may be what holds this slot
        std::swap(Tag, other.Tag);
        std::swap(I64, other.I64);
        return *this;
    }
    ~StackSlot() {
        if (IsObject() && --Obj->holders_ == 0) Heap::Free(Obj);
    }

    static StackSlot FromBool(bool value) { return {ValueTag::Bool, value}; }
    static StackSlot FromChar(char16_t value) { return {ValueTag::Char, value}; }
    static StackSlot FromI32(int32_t value) { return {ValueTag::I32, value}; }
    static StackSlot FromI64(int64_t value) { return {ValueTag::I64, value}; }
    static StackSlot FromF32(float value) { return Floating(ValueTag::F32, value); }
    static StackSlot FromF64(double value) { return Floating(ValueTag::F64, value); }

    bool IsNull() const { return Tag == ValueTag::Null; }
    bool IsObject() const { return Tag == ValueTag::Object; }
    bool IsInt() const { return Tag == ValueTag::I32 || Tag == ValueTag::I64; }
    bool IsFloat() const { return Tag == ValueTag::F32 || Tag == ValueTag::F64; }
    bool IsNumeric() const { return Tag >= ValueTag::I32 && Tag <= ValueTag::F64; }
    double AsDoubleUnchecked() const { return IsFloat() ? F64 : double(I64); }

    template <class T> T* As() const { return IsObject() && Obj->Kind == T::kKind ? static_cast<T*>(Obj) : nullptr; }

private:
    StackSlot(ValueTag tag, int64_t value) : Tag(tag), I64(value) {}
    static StackSlot Floating(ValueTag tag, double value) {
        StackSlot slot(tag, 0);
        slot.F64 = value;
        return slot;
    }
};

// The arguments of a call. It converts them where they lie, and leaves there what it gives back by reference.
using Arguments = std::span<StackSlot>;

// A slot that is known to hold a T.
template <class T> struct Held : StackSlot {
    explicit Held(T* made) : StackSlot(made) { Heap::Enter(made); }
    T* operator->() const { return static_cast<T*>(Obj); }
    T& operator*() const { return *static_cast<T*>(Obj); }
};

template <class T, class... A> Held<T> Make(A&&... arguments) { return Held<T>(new T(std::forward<A>(arguments)...)); }

}  // namespace VYRGames::Scripting::VirtualMachine
