#pragma once

#include <memory>

#include "game/scripting/vm/host_type.h"

namespace game::scripting {

// ---- Between types

// Converts a value for a parameter, a field or a cast. Floats are cut toward zero; what does not convert stays as it is.
void ConvertArgument(StackSlot&, const HostType&);
// True if no conversion is needed. Null fits every type; for a value type it stands for the default
bool Fits(const StackSlot&, const HostType&);
// Converted, or an ArgumentException; null becomes the default and a structure is copied. For what is stored as that type.
StackSlot Stored(StackSlot, const HostType&);
StackSlot Loaded(const StackSlot&, const HostType&);  // the reverse of Stored: a structure is copied again
StackSlot Owned(StackSlot);            // the value for a variable: a structure is copied if somebody else holds it, too
StackSlot DefaultOf(const HostType*);  // null for null
bool IsScriptTypeMatch(const HostType& expected, const StackSlot&);
int64_t Truncate(double);           // values beyond the range become the nearest one within it; NaN becomes 0
int64_t ToIndex(const StackSlot&);  // converts a length or an index: halves are rounded to even, null is 0

// ---- What every value has

StackSlot TextOf(const StackSlot&);                   // "" for null
bool IsAbsent(const StackSlot&);                      // null, or an engine object that was destroyed
bool ItemsEqual(const StackSlot&, const StackSlot&);  // without operators; NaN equals itself. For collections
std::size_t HashOf(const StackSlot&);
int CompareValues(const StackSlot&, const StackSlot&);  // texts by code unit; NaN is lowest

// ---- Between scripts and C++

// Carries script values in an engine::Value that the engine has no type for: objects, lambdas, collections, tasks. Any
// thread may hold and drop it.
class ScriptValue : public std::enable_shared_from_this<ScriptValue> {
public:
    explicit ScriptValue(StackSlot slot) : slot(std::move(slot)) {}
    ScriptValue(const ScriptValue&) = delete;
    ~ScriptValue();

    static void Describe(engine::Type<ScriptValue>&);

    StackSlot slot;
};

StackSlot FromValue(const engine::Value&);  // lists become arrays
engine::Value ToValue(const StackSlot&);
engine::Value ToValue(const StackSlot&, const engine::TypeRecord& wanted);  // converts to the wanted type as far as possible

}  // namespace game::scripting
