#pragma once

#include "game/scripting/vm/host_type.h"

// The only ways from a script to a member of a host type. Each converts and checks the values, asks the guard and the
// object sandbox, and filters what comes back. The receiver of a static member is ignored.
namespace game::scripting {

// Calls a method or a constructor, or reads an indexer. Arguments that are left out at the end are filled in.
StackSlot InvokeHostMethod(const HostMember&, const StackSlot& receiver, Arguments);
StackSlot InvokeExtensionMethod(const HostMember&, const StackSlot& receiver, Arguments);

StackSlot ReadHostMember(const HostMember&, const StackSlot& receiver);
void WriteHostMember(const HostMember&, const StackSlot& receiver, const StackSlot& value);
void WriteHostIndexer(const HostMember&, const StackSlot& receiver, Arguments indicesAndValue);

StackSlot ReadGlobal(std::string_view name);

}  // namespace game::scripting
