#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace game::scripting {

class HostType;
struct StackSlot;

// Only one thread at a time compiles or runs scripts, so nothing inside the machine needs a lock. Every function for outside
// callers holds this lock. Code that uses a StackSlot or a HostType directly must hold it, too. The same thread may take it
// again.
class ScriptLock {
public:
    ScriptLock();
    ScriptLock(const ScriptLock&) = delete;
    ~ScriptLock();
};

enum class CellKind : uint8_t {
    // These hold no slots, or only those of texts, so they can't be part of a reference cycle.
    Text,
    Box,
    Type,
    Builder,
    Plain,
    Handlers,
    // These hold slots for any value.
    Program,
    Object,
    Lambda,
    Delegate,
    Event,
    Exception,
    List,
    Table,
    Tuple,
    Enumerator,
    Iterator,
    Task,
    Frame,
};

struct Tracer {
    virtual void operator()(StackSlot&) = 0;
};

// A script value that is no number: counted by the slots that hold it. Make one with Make<T>, of stack_slot.h.
class Cell {
public:
    Cell(CellKind, const HostType&);
    Cell(const Cell&) = delete;
    virtual ~Cell() = default;

    // Must offer every slot that the cell holds, once: a ring through a slot that is left out is never freed.
    virtual void Trace(Tracer&) {}

    static void* operator new(std::size_t);
    static void operator delete(void*, std::size_t);

    const HostType* const type;
    const CellKind kind;

private:
    friend class Heap;
    friend struct StackSlot;

    uint32_t holders_ = 0;
    uint32_t place_ = 0;  // its index in the list of cells that hold slots
};

// The memory of all scripts. A cell goes with its last holder; rings of cells that only hold each other go in Collect.
class Heap {
public:
    // Bytes. The budgets bound what one call may allocate; this bounds what many calls pile up.
    static inline std::size_t limit = std::size_t(512) << 20;

    static std::size_t Used() { return used_; }
    static void Collect();
    static void CollectIfGrown();  // only call it when no cell is half changed

    static void* Take(std::size_t);  // allocates memory. If there is too little, the script has reached a limit
    static void Give(void*, std::size_t);

private:
    friend struct StackSlot;
    template <class T> friend struct Held;

    static void Enter(Cell*);
    static void Free(Cell*);

    static inline std::size_t used_ = 0;
};

template <class T> struct HeapAllocator {
    using value_type = T;

    HeapAllocator() = default;
    template <class U> HeapAllocator(HeapAllocator<U>) {}
    T* allocate(std::size_t count) { return static_cast<T*>(Heap::Take(count * sizeof(T))); }
    void deallocate(T* items, std::size_t count) { Heap::Give(items, count * sizeof(T)); }
    bool operator==(const HeapAllocator&) const = default;
};

// Containers for everything that a script can make grow. Their memory counts towards its limit.
template <class T> using HeapVector = std::vector<T, HeapAllocator<T>>;
using HeapText = std::basic_string<char16_t, std::char_traits<char16_t>, HeapAllocator<char16_t>>;

}  // namespace game::scripting
