#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "game/scripting/syntax/declarations.h"
#include "game/scripting/vm/host_type.h"

namespace game::scripting {
struct Chunk;
struct Program;
}  // namespace game::scripting

// The classes that a script declares. Where a type is null it is unknown, or a class of the script: anything goes there.
namespace game::scripting {

struct ScriptField {
    std::string name;
    const HostType* declaredType = nullptr;
    // Index among the object's fields, those of base classes first; for static ones, among the values of the class
    int slot = 0;
    std::optional<StackSlot> initialValue{};
    bool isStatic = false;
    std::string openTypeParameterName{};  // "T", if its type is a type parameter
};

struct ScriptMethodParameter {
    std::string name;
    const HostType* declaredType = nullptr;
    std::optional<StackSlot> defaultValue{};
    ParameterModifier modifier = ParameterModifier::None;

    bool IsByRef() const { return modifier == ParameterModifier::Ref || modifier == ParameterModifier::Out; }
};

struct ScriptMethod {
    std::string name;
    std::vector<ScriptMethodParameter> parameters{};
    const HostType* returnType = nullptr;
    const Chunk* body = nullptr;  // null if it is abstract
    bool isStatic = false, isVirtual = false, isOverride = false, isAbstract = false;

    bool AcceptsByDefaults(std::size_t argumentCount) const;  // whether default values make up for missing arguments
    bool HasSameParameterTypes(const ScriptMethod&) const;
};

class ScriptType {
public:
    using Overloads = std::vector<const ScriptMethod*>;
    enum class Among { All, Static };

    ScriptType(std::string name, Program& owner);

    const std::string name;
    const uint64_t id;  // never used again, unlike an address, and unlike that of any HostType
    Program& owner;
    std::map<std::string, ScriptField, std::less<>> fields;  // fields that the class itself declares
    std::map<std::string, Overloads, std::less<>> methods;
    Overloads constructors;
    mutable std::vector<StackSlot> staticFieldValues;
    const ScriptType* baseType = nullptr;
    int instanceFieldCount = 0;  // number of fields, with those of the base classes
    bool isAbstract = false;
    const ScriptMethod* fieldInitializer = nullptr;
    std::vector<std::string> typeParameters;
    TypeList typeArguments;
    const ScriptType* openGenericDefinition = nullptr;

    void AddField(ScriptField);           // replaces a field of the same name
    void AddMethod(const ScriptMethod&);  // replaces a method with the same name and parameter types

    // Finds a method by its number of arguments: the first that takes exactly as many, else the first whose default values
    // make up for the rest.
    const ScriptMethod* FindMethod(std::string_view name, std::size_t argumentCount) const;
    const ScriptMethod* FindMethodRecursive(std::string_view name, std::size_t argumentCount) const;
    const ScriptMethod* FindConstructor(std::size_t argumentCount) const;
    // Finds the overload that fits the values of a call.
    const ScriptMethod* FindMethodRecursiveOverload(std::string_view name, std::span<const StackSlot>,
                                                    Among = Among::All) const;
    const ScriptMethod* FindConstructorOverload(std::span<const StackSlot>) const;
    Overloads MethodsRecursive(std::string_view name) const;  // its own methods, then those of the bases, unless hidden

    const ScriptField* FindFieldRecursive(std::string_view name) const;
    const ScriptType* FindStaticFieldOwner(std::string_view name) const;

    // Null for the wrong number of arguments. All forms share their code, and with it their static fields.
    const ScriptType* GetOrMakeGeneric(const TypeList&) const;

private:
    mutable std::map<TypeList, std::unique_ptr<ScriptType>> closed_;
};

}  // namespace game::scripting
