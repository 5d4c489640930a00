#pragma once

#include "game/scripting/vm/host_type.h"

// Which host method a call means, by the values that it passes. Null: none.
namespace game::scripting {

// No candidate is refused for an unfit argument: it fails when it is called, with a better message.
const HostMember* FindHostMethod(const HostType&, std::string_view name, Arguments, Look);
const HostMember* FindGenericInstanceMethod(const HostType&, std::string_view name, const TypeList&, Arguments);

// These return a static method that takes the receiver as its first argument. Empty: the policy doesn't redirect that name.
std::optional<const HostMember*> ResolveRedirectedCall(const HostType& receiver, std::string_view name, const TypeList*,
                                                       Arguments);
const HostMember* FindExtensionMethod(const HostType& receiver, std::string_view name, std::size_t argumentCount,
                                      const TypeList*);

bool IsExtension(std::string_view name);                // whether any type has an extension method of this name
void DenyExtensionNamespacePrefix(std::string prefix);  // hides its extension methods, and those below it, for good

}  // namespace game::scripting
