#pragma once

#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/program.h"

// Members that are found by name while the script runs, on its own objects or on the host's.
namespace game::scripting {

StackSlot LoadMember(const StackSlot& receiver, std::string_view name, InlineCache&);
void StoreMember(const StackSlot& receiver, std::string_view name, InlineCache&, const StackSlot& value);
StackSlot GetIndexed(const StackSlot& receiver, Arguments indices, InlineCache&);
void SetIndexed(const StackSlot& receiver, Arguments indicesAndValue, InlineCache&);

StackSlot CallInstance(const StackSlot& receiver, std::string_view name, Arguments, InlineCache&,
                       const TypeList* typeArguments = nullptr);
StackSlot CallStaticByName(const HostType&, std::string_view name, Arguments, InlineCache&);
StackSlot CallStaticByName(const ScriptType&, std::string_view name, Arguments, InlineCache&);
StackSlot CallBase(const ScriptType& base, const StackSlot& self, std::string_view name, Arguments);

inline void StoreField(ScriptObject& object, const ScriptField& field, StackSlot value) {
    if (field.declaredType && field.declaredType != &TypeOf(value)) ConvertArgument(value, *field.declaredType);
    object.ValueOf(field) = Owned(std::move(value));
}

// Walks whatever a foreach could.
class Enumeration {
public:
    explicit Enumeration(const StackSlot& source);

    bool MoveNext();
    StackSlot Current() { return LoadMember(enumerator_, "Current", current_); }

private:
    StackSlot enumerator_;
    InlineCache moveNext_, current_;
};

}  // namespace game::scripting
