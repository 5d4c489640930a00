#pragma once

#include "engine/core/event.h"
#include "game/scripting/ide/templates.h"

namespace game {

// What new modes and mods can start from. A backend may have a catalogue of its own, which then takes the place of the one that
// ships in content/ScriptTemplates: "Tag.txt" with a line in catalog.json, and files beside it, as "Tag/hud.uxml.txt".
namespace ScriptTemplateStore {

const ScriptTemplateCatalog& Catalog();  // any thread. It stays valid, also when another one takes its place

// Asks the backend, once in a run. After a failure it asks again by itself; this call makes it ask at once. The level editor
// does it when it opens.
void Refresh();
inline constinit engine::Event<> changed;  // an answer is there, or a failure

}  // namespace ScriptTemplateStore
}  // namespace game
