#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "game/scripting/syntax/declarations.h"
#include "game/scripting/vm/host_type.h"

namespace VYRGames::Scripting::VirtualMachine {
struct Chunk;
struct Program;
}  // namespace VYRGames::Scripting::VirtualMachine

// The classes that a script declares. Where a type is null it is unknown, or a class of the script: anything goes there.
namespace VYRGames::Scripting::Binding {

using namespace VirtualMachine;

struct ScriptField {
    std::string Name;
    const HostType* DeclaredType = nullptr;
    int Slot = 0;  // among the fields of an object, those of the bases first; if static, among its class's values
    std::optional<StackSlot> InitialValue{};
    bool IsStatic = false;
    std::string OpenTypeParameterName{};  // if that is its type
};

struct ScriptMethodParameter {
    std::string Name;
    const HostType* DeclaredType = nullptr;
    std::optional<StackSlot> DefaultValue{};
    Syntax::ParameterModifier Modifier = Syntax::ParameterModifier::None;

    bool IsByRef() const { return Modifier == Syntax::ParameterModifier::Ref || Modifier == Syntax::ParameterModifier::Out; }
};

struct ScriptMethod {
    std::string Name;
    std::vector<ScriptMethodParameter> Parameters{};
    const HostType* ReturnType = nullptr;
    const Chunk* Body = nullptr;  // null if it is abstract
    bool IsStatic = false, IsVirtual = false, IsOverride = false, IsAbstract = false;

    bool AcceptsByDefaults(std::size_t argumentCount) const;  // fewer than it has parameters
    bool HasSameParameterTypes(const ScriptMethod&) const;
};

class ScriptType {
public:
    using Overloads = std::vector<const ScriptMethod*>;
    enum class Among { All, Static };

    ScriptType(std::string name, Program& owner);

    const std::string Name;
    const uint64_t Id;  // never used again, unlike an address, and unlike that of any HostType
    Program& Owner;
    std::map<std::string, ScriptField, std::less<>> Fields;  // its own
    std::map<std::string, Overloads, std::less<>> Methods;
    Overloads Constructors;
    mutable std::vector<StackSlot> StaticFieldValues;
    const ScriptType* BaseType = nullptr;
    int InstanceFieldCount = 0;  // with those of the bases
    bool IsAbstract = false;
    const ScriptMethod* FieldInitializer = nullptr;
    std::vector<std::string> TypeParameters;
    TypeList TypeArguments;
    const ScriptType* OpenGenericDefinition = nullptr;

    void AddField(ScriptField);           // each replaces one of its name,
    void AddMethod(const ScriptMethod&);  // or of its name and parameter types

    // By the number of arguments: the first that takes so many, else the first whose defaults make up the rest.
    const ScriptMethod* FindMethod(std::string_view name, std::size_t argumentCount) const;
    const ScriptMethod* FindMethodRecursive(std::string_view name, std::size_t argumentCount) const;
    const ScriptMethod* FindConstructor(std::size_t argumentCount) const;
    // By the values of a call.
    const ScriptMethod* FindMethodRecursiveOverload(std::string_view name, std::span<const StackSlot>,
                                                    Among = Among::All) const;
    const ScriptMethod* FindConstructorOverload(std::span<const StackSlot>) const;
    Overloads MethodsRecursive(std::string_view name) const;  // its own, then those of the bases that they do not hide

    const ScriptField* FindFieldRecursive(std::string_view name) const;
    const ScriptType* FindStaticFieldOwner(std::string_view name) const;

    // Null for the wrong number of arguments. All forms share their code, and with it their static fields.
    const ScriptType* GetOrMakeGeneric(const TypeList&) const;

private:
    mutable std::map<TypeList, std::unique_ptr<ScriptType>> closed_;
};

}  // namespace VYRGames::Scripting::Binding
