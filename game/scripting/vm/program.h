#pragma once

#include <deque>

#include "game/scripting/bytecode/chunk.h"
#include "game/scripting/embedding/limits.h"
#include "game/scripting/vm/cells.h"

namespace game {
class ApiPolicyMatcher;
}

namespace game::scripting {

struct ChunkRunSettings {
    const ApiPolicyMatcher* matcher = nullptr;
    std::optional<ScriptExecutionLimits> limits;
};

// The result of one compilation. Its objects and lambdas hold it, so the code exists as long as they do.
struct Program final : CellOf<CellKind::Program> {
    Program() : CellOf(*Builtin().object) {}
    void Trace(Tracer& visit) override {
        for (ScriptType& type : types)
            for (StackSlot& value : type.staticFieldValues) visit(value);
    }

    ChunkRunSettings runSettings;
    std::deque<Chunk> chunks;
    std::deque<ScriptMethod> methods;
    std::deque<ScriptType> types;
    const Chunk* topLevel = nullptr;           // the statements outside all classes
    const ScriptType* topLevelType = nullptr;  // the functions outside all classes; null: there are none
    std::map<std::string, const ScriptType*, std::less<>> typesByName;
    std::vector<std::string> declaredTypes;  // types that the script itself declares, in their order
};

struct ScriptObject final : CellOf<CellKind::Object> {
    explicit ScriptObject(const ScriptType& type)
        : CellOf(*Builtin().scriptObject),
          classOf(&type),
          fields(std::size_t(type.instanceFieldCount)),
          program_(&type.owner) {}
    void Trace(Tracer& visit) override {
        for (StackSlot& field : fields) visit(field);
        visit(program_);
    }

    StackSlot& ValueOf(const ScriptField&);
    StackSlot* Find(std::string_view field);  // null: the class has no such field

    const ScriptType* const classOf;
    HeapVector<StackSlot> fields;

private:
    StackSlot program_;
};

inline StackSlot& ScriptObject::ValueOf(const ScriptField& field) {
    const std::size_t slot = std::size_t(field.slot);
    return field.isStatic ? classOf->FindStaticFieldOwner(field.name)->staticFieldValues[slot] : fields[slot];
}

inline StackSlot* ScriptObject::Find(std::string_view name) {
    const ScriptField* const field = classOf->FindFieldRecursive(name);
    return field ? &ValueOf(*field) : nullptr;
}

}  // namespace game::scripting
