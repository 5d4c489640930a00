#pragma once

#include <cstdint>
#include <span>
#include <utility>

#include "game/scripting/vm/heap.h"

namespace game::scripting {

enum class ValueTag : uint8_t { Null, Bool, I32, I64, F32, F64, Object, Char };

// Any value of a script. Integers of other widths travel as I32 or I64. An Object slot is never empty.
struct StackSlot {
    ValueTag tag = ValueTag::Null;
    union {
        int64_t i64 = 0;  // Bool, Char, I32 and I64
        double f64;       // F32 too
        Cell* obj;
    };

    constexpr StackSlot() = default;
    explicit StackSlot(Cell* cell) : tag(ValueTag::Object), obj(cell) { cell->holders_++; }
    StackSlot(const StackSlot& other) : tag(other.tag), i64(other.i64) {
        if (IsObject()) obj->holders_++;
    }
    StackSlot(StackSlot&& other) noexcept : tag(std::exchange(other.tag, ValueTag::Null)), i64(other.i64) {}
    StackSlot& operator=(StackSlot other) noexcept {  // the old value goes last: it may be what holds this slot
        std::swap(tag, other.tag);
        std::swap(i64, other.i64);
        return *this;
    }
    ~StackSlot() {
        if (IsObject() && --obj->holders_ == 0) Heap::Free(obj);
    }

    static StackSlot FromBool(bool value) { return {ValueTag::Bool, value}; }
    static StackSlot FromChar(char16_t value) { return {ValueTag::Char, value}; }
    static StackSlot FromI32(int32_t value) { return {ValueTag::I32, value}; }
    static StackSlot FromI64(int64_t value) { return {ValueTag::I64, value}; }
    static StackSlot FromF32(float value) { return Floating(ValueTag::F32, value); }
    static StackSlot FromF64(double value) { return Floating(ValueTag::F64, value); }

    bool IsNull() const { return tag == ValueTag::Null; }
    bool IsObject() const { return tag == ValueTag::Object; }
    bool IsShared() const { return IsObject() && obj->holders_ > 1; }
    bool IsInt() const { return tag == ValueTag::I32 || tag == ValueTag::I64; }
    bool IsFloat() const { return tag == ValueTag::F32 || tag == ValueTag::F64; }
    bool IsNumeric() const { return tag >= ValueTag::I32 && tag <= ValueTag::F64; }
    double AsDoubleUnchecked() const { return IsFloat() ? f64 : double(i64); }

    template <class T> T* As() const { return IsObject() && obj->kind == T::kKind ? static_cast<T*>(obj) : nullptr; }

private:
    StackSlot(ValueTag tag, int64_t value) : tag(tag), i64(value) {}
    static StackSlot Floating(ValueTag tag, double value) {
        StackSlot slot(tag, 0);
        slot.f64 = value;
        return slot;
    }
};

// The arguments of a call. The call converts them in place, and writes back results of reference parameters.
using Arguments = std::span<StackSlot>;

// A slot that is known to hold a T.
template <class T> struct Held : StackSlot {
    explicit Held(T* made) : StackSlot(made) { Heap::Enter(made); }
    T* operator->() const { return static_cast<T*>(obj); }
    T& operator*() const { return *static_cast<T*>(obj); }
};

template <class T, class... A> Held<T> Make(A&&... arguments) { return Held<T>(new T(std::forward<A>(arguments)...)); }

}  // namespace game::scripting
