#include "game/scripting/vm/heap.h"

#include <algorithm>
#include <mutex>

#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/stack_slot.h"

namespace game::scripting {
namespace {

constexpr std::size_t kLeastGrowth = 4 << 20;  // bytes between two collections

struct State {
    std::recursive_mutex lock;
    std::vector<Cell*> holding;  // the cells that hold slots
    std::vector<Cell*> dying;
    bool freeing = false;
    std::size_t collectAt = kLeastGrowth;
};
State& Data() {
    static State* const state = new State;  // never destroyed, since values may outlive main
    return *state;
}

bool HoldsSlots(const Cell& cell) { return cell.kind >= CellKind::Program; }

template <class F> void TraceWith(Cell& cell, F visit) {
    struct Visitor final : Tracer {
        explicit Visitor(F& visit) : visit(visit) {}
        void operator()(StackSlot& slot) override {
            if (slot.IsObject() && HoldsSlots(*slot.obj)) visit(slot);
        }
        F& visit;
    } visitor(visit);
    cell.Trace(visitor);
}

}  // namespace

ScriptLock::ScriptLock() { Data().lock.lock(); }
ScriptLock::~ScriptLock() { Data().lock.unlock(); }

Cell::Cell(CellKind kind, const HostType& type) : type(&type), kind(kind) {}
void* Cell::operator new(std::size_t size) { return Heap::Take(size); }
void Cell::operator delete(void* cell, std::size_t size) { Heap::Give(cell, size); }

void* Heap::Take(std::size_t size) {
    if (size > limit || used_ > limit - size) {
        Data().collectAt = 0;
        FailLimit("script memory limit exceeded ({} bytes for all scripts)", limit);
    }
    void* const memory = ::operator new(size);
    used_ += size;
    return memory;
}

void Heap::Give(void* memory, std::size_t size) {
    used_ -= size;
    ::operator delete(memory);
}

void Heap::Enter(Cell* cell) {
    if (!HoldsSlots(*cell)) return;
    cell->place_ = uint32_t(Data().holding.size());
    Data().holding.push_back(cell);
}

// Frees cells one after the other: a chain of a million cells must not need a million calls inside each other.
void Heap::Free(Cell* cell) {
    if (!HoldsSlots(*cell)) return delete cell;
    State& state = Data();
    state.holding.back()->place_ = cell->place_;
    state.holding[cell->place_] = state.holding.back();
    state.holding.pop_back();
    if (state.freeing) return state.dying.push_back(cell);

    state.freeing = true;
    delete cell;
    while (!state.dying.empty()) {
        Cell* const next = state.dying.back();
        state.dying.pop_back();
        delete next;
    }
    state.freeing = false;
}

// Frees cells that only hold each other. It needs no list of roots: a cell with more holders than there are among the cells
// is held from outside.
void Heap::Collect() {
    const ScriptLock lock;
    State& state = Data();
    if (state.freeing) return;
    std::vector<uint32_t> outside;
    for (const Cell* cell : state.holding) outside.push_back(cell->holders_);
    for (Cell* cell : state.holding) TraceWith(*cell, [&](StackSlot& slot) { outside[slot.obj->place_]--; });

    std::vector<Cell*> reached;
    for (Cell* cell : state.holding)
        if (outside[cell->place_]) reached.push_back(cell);
    for (std::size_t i = 0; i < reached.size(); i++)
        TraceWith(*reached[i], [&](StackSlot& slot) {
            if (!std::exchange(outside[slot.obj->place_], 1)) reached.push_back(slot.obj);
        });

    std::vector<StackSlot> lost;
    for (Cell* cell : state.holding)
        if (!outside[cell->place_]) lost.emplace_back(cell);
    for (const StackSlot& cell : lost) TraceWith(*cell.obj, [](StackSlot& slot) { slot = {}; });
    lost.clear();
    state.collectAt = used_ + std::max(kLeastGrowth, std::min(used_, (limit - std::min(used_, limit)) / 2));
}

void Heap::CollectIfGrown() {
    if (used_ >= Data().collectAt) Collect();
}

}  // namespace game::scripting
