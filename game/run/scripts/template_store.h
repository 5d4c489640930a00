#pragma once

#include "engine/core/event.h"
#include "game/scripting/ide/templates.h"

namespace game {

// Templates for new modes and mods. A backend may have a catalogue of its own, which then replaces the one in
// content/ScriptTemplates: "Tag.txt" with a line in catalog.json, and further files such as "Tag/hud.uxml.txt".
namespace ScriptTemplateStore {

const ScriptTemplateCatalog& Catalog();  // any thread. The catalogue stays valid when a newer one replaces it

// Asks the backend, once in a run. After a failure it asks again by itself; this call makes it ask at once. The level editor
// does it when it opens.
void Refresh();
inline constinit engine::Event<> changed;  // raised when the backend has answered, or the request has failed

}  // namespace ScriptTemplateStore
}  // namespace game
