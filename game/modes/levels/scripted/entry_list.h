#pragma once

#include "game/scripting/host/script_entry.h"

// A level's modes, or its mods, and the text of JSON in which it keeps them.
namespace game {

using ScriptEntryPtr = std::shared_ptr<ScriptEntry>;
using ScriptEntries = std::vector<ScriptEntryPtr>;

namespace EntryList {

std::optional<ScriptEntries> Parse(std::string_view);  // none: the text is damaged
std::string Format(const ScriptEntries&);
TextMap ParseValues(std::string_view);  // empty, if the text is damaged

std::string NewId();

}  // namespace EntryList
}  // namespace game
