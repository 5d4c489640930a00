#pragma once

#include "game/scripting/vm/host_type.h"

// How types and members read to an author, in completion, hover and documentation. Hold the ScriptLock.
namespace game::scripting {

std::string FormatTypeName(const HostType*);  // "int", "List<string>"; "void" for null
std::string FormatParameter(const HostParameter&);
std::string FormatParameters(const HostMember&, bool skipFirst = false);
std::string FormatSignature(const HostMember&, bool skipFirst = false);  // "Speed(SceneObject truck) : float"
std::string_view TypeKeyword(const HostType&);                           // "class", "struct", "interface" or "enum"
std::string ShortNameOf(const HostType&);                                // the name without the mark of its type arguments

// Public members, also those of the bases; an overridden one only once. With `isStatic` static ones.
std::vector<const HostMember*> MembersOf(const HostType&, bool isStatic);
bool IsSpecial(const HostMember&);  // an operator, an indexer or a constructor: not called by its name

}  // namespace game::scripting
