#pragma once

#include <deque>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/types/member.h"
#include "game/scripting/vm/stack_slot.h"

// The types that scripts can name, other than their own classes: those of the engine's registry, and those of the library.
// The library has its own form because it works on slots as they are, and because the registry has no members for texts and
// numbers, no arrays that two variables can share, and nothing that a ring of values could be traced through.
// All of it lasts for the whole run, so an address is an identity. Hold the ScriptLock.
namespace game::scripting {

struct HostMember;
struct LibraryCall;
struct LibraryType;
using engine::Look;
using engine::MemberKind;
using TypeList = std::vector<const HostType*>;
using MemberList = std::vector<const HostMember*>;
using Native = StackSlot (*)(LibraryCall&);

enum class TypeKind : uint8_t {
    Void,
    Bool,
    Char,
    SByte,
    Int16,
    Int32,
    Int64,
    Byte,
    UInt16,
    UInt32,
    UInt64,
    Single,
    Double,
    Enum,
    Struct,
    Nullable,
    String,
    Object,
    Class,
    Interface,
    Delegate,
    Array,
    Parameter,  // a type parameter of a generic type or method, which no type has replaced yet
};

class HostType {
public:
    std::string name;       // "System.Collections.Generic.List`1"; closed: "System.Collections.Generic.List<System.Int32>"
    std::string shortName;  // "List`1", also when closed
    std::string nameSpace, module;
    TypeKind kind = TypeKind::Class;
    uint32_t id = 0;  // counts from 1
    bool isPublic = true;
    const HostType* outer = nullptr;       // the type that it is nested in
    const HostType* definition = nullptr;  // the generic type that this one closes
    TypeList arguments;                    // the types that it is closed with; for an array, the type of its elements
    std::size_t arity = 0;                 // number of type parameters of a definition; for a Parameter, its own number
    const engine::TypeRecord* record = nullptr;
    const LibraryType* library = nullptr;

    bool IsIntegral() const { return kind >= TypeKind::SByte && kind <= TypeKind::UInt64; }
    bool IsFloating() const { return kind == TypeKind::Single || kind == TypeKind::Double; }
    bool IsNumeric() const { return IsIntegral() || IsFloating(); }
    bool IsPrimitive() const { return kind >= TypeKind::Bool && kind <= TypeKind::Double; }
    bool IsValueType() const { return kind >= TypeKind::Bool && kind <= TypeKind::Nullable; }
    bool TakesNull() const { return !IsValueType() || kind == TypeKind::Nullable; }
    bool IsOpen() const;  // whether a type parameter is still in it
    const HostType* Element() const {
        return kind == TypeKind::Array || kind == TypeKind::Nullable ? arguments[0] : nullptr;
    }

    // Whether it can be used as the other type
    bool Is(const HostType& other) const { return this == &other || IsBelow(other); }
    const HostType* Base() const { return Details().base; }
    const TypeList& Ancestors() const { return Details().ancestors; }  // its bases, nearest first, then all interfaces
    const std::deque<HostMember>& Members() const { return Details().members; }  // members that the type itself declares
    const MemberList& Named(std::string_view name) const;  // its own, then the ancestors'; an overridden one only once
    const MemberList& Constructors() const { return Named(".ctor"); }

    std::string DisplayName() const;  // as a script writes it: "int", "List<string>"

private:
    struct Filled {
        const HostType* base = nullptr;
        TypeList ancestors;
        std::deque<HostMember> members;
        std::unordered_map<std::string_view, MemberList> byName;
    };

    bool IsBelow(const HostType&) const;
    // Made when they are first asked for: members mention types that are closed over this one, and so on without end
    const Filled& Details() const;

    mutable const Filled* filled_ = nullptr;
};

struct HostParameter {
    std::string name;
    const HostType* type;
    bool isByRef = false, isOut = false, isRest = false;
    const engine::Value* byDefault = nullptr;
};

// An indexer is the property "Item" with parameters; a constructor is named ".ctor".
struct HostMember {
    std::string name;
    MemberKind kind = MemberKind::Method;
    const HostType *owner = nullptr, *type = nullptr;  // `type`: that of the value or result
    std::vector<HostParameter> parameters;
    bool isStatic = false, isPublic = true, canWrite = false, isExtension = false;
    std::vector<std::string> genericNames;  // type parameters of a generic method that is not closed yet
    TypeList typeArguments;                 // the types with which a generic method was closed

    const engine::Member* source = nullptr;  // set for a member that the engine describes
    Native run = nullptr, write = nullptr;   // set for a member of the scripts' own library

    mutable uint64_t passedGuard[2] = {};  // for reading and for writing: the guard's stamp when it last allowed this member

    bool IsGenericDefinition() const { return !genericNames.empty(); }
    bool IsSeen(Look, const HostType& through) const;
    bool AcceptsOmittedTail(std::size_t argumentCount) const;
    const HostMember* Close(const TypeList&) const;  // null: the method doesn't take these types
};

const HostType& HostTypeOf(const engine::TypeRecord&);
const HostMember* HostMemberOf(const engine::Member&);
const HostType* FindHostType(std::string_view fullName);
const HostType* FindLibraryType(std::string_view shortName);
const TypeList& AllHostTypes();  // plain types and definitions, in an order that never changes

const HostType* Close(const HostType& definition, const TypeList&);  // null: refused
const HostType& ArrayOf(const HostType& element);
const HostType& NullableOf(const HostType&);  // the nullable form; a type that takes null stays itself
const HostType* ValueTupleTypeOf(std::span<const HostType* const>);
const HostType& TypeParameterAt(std::size_t number);
const HostType* KeywordType(std::string_view keyword);  // "int"
const HostType* ElementTypeOf(const HostType&);         // the type of the items in a foreach over it, if that is known

struct BuiltinTypes {
    const HostType *nothing, *object, *boolean, *character, *int32, *int64, *single, *doubleFloat, *string, *type;
    const HostType *exception, *runtimeException, *scriptObject, *lambda;
    const HostType* ofTag[8];
};
const BuiltinTypes& Builtin();

inline const HostType& TypeOf(const StackSlot& value) {  // null counts as an object
    return value.IsObject() ? *value.obj->type : *Builtin().ofTag[int(value.tag)];
}
std::string_view TypeNameOf(const StackSlot&);  // for messages: the short name, or "null"

}  // namespace game::scripting
