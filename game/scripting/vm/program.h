#pragma once

#include <deque>

#include "game/scripting/bytecode/chunk.h"
#include "game/scripting/embedding/limits.h"
#include "game/scripting/vm/cells.h"

namespace VYRGames::Scripting {
class ApiPolicyMatcher;
}

namespace VYRGames::Scripting::VirtualMachine {

struct ChunkRunSettings {
    const ApiPolicyMatcher* Matcher = nullptr;
    std::optional<ScriptExecutionLimits> Limits;
};

// All that one compilation made. Its objects and lambdas hold it, so their code lasts as long as they do.
struct Program final : CellOf<CellKind::Program> {
    Program() : CellOf(*Builtin().Object) {}
    void Trace(Tracer& visit) override {
        for (ScriptType& type : Types)
            for (StackSlot& value : type.StaticFieldValues) visit(value);
    }

    ChunkRunSettings RunSettings;
    std::deque<Chunk> Chunks;
    std::deque<ScriptMethod> Methods;
    std::deque<ScriptType> Types;
    const Chunk* TopLevel = nullptr;           // the statements outside all classes
    const ScriptType* TopLevelType = nullptr;  // the functions there, if any
    std::map<std::string, const ScriptType*, std::less<>> TypesByName;
    std::vector<std::string> DeclaredTypes;  // those that the script wrote, in its order
};

struct ScriptObject final : CellOf<CellKind::Object> {
    explicit ScriptObject(const ScriptType& type)
        : CellOf(*Builtin().ScriptObject),
          Class(&type),
          Fields(std::size_t(type.InstanceFieldCount)),
          program_(&type.Owner) {}
    void Trace(Tracer& visit) override {
        for (StackSlot& field : Fields) visit(field);
        visit(program_);
    }

    StackSlot& ValueOf(const ScriptField&);
    StackSlot* Find(std::string_view field);  // null: its class has none of that name

    const ScriptType* const Class;
    HeapVector<StackSlot> Fields;

private:
    StackSlot program_;
};

inline StackSlot& ScriptObject::ValueOf(const ScriptField& field) {
    const std::size_t slot = std::size_t(field.Slot);
    return field.IsStatic ? Class->FindStaticFieldOwner(field.Name)->StaticFieldValues[slot] : Fields[slot];
}

inline StackSlot* ScriptObject::Find(std::string_view name) {
    const ScriptField* const field = Class->FindFieldRecursive(name);
    return field ? &ValueOf(*field) : nullptr;
}

}  // namespace VYRGames::Scripting::VirtualMachine
