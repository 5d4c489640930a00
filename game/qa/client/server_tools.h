#pragma once

#include "game/framework/io/json.h"

// Tools that the testers' service defines: buttons of the board that run lines of script, as a test could (see runs/README.md).
//     {"id":"rich","name":"Give {sum}","category":"Career","script":"await ScriptTest.Play(\"own cash {sum}\");",
//      "params":[{"key":"sum","type":"list","values":[1000,50000]}]}
// A list gives a button for each value; a "toggle", "slider", "number" or "string" a control of its own, whose value the script gets.
// A script may also be steps of a tour: own cash {sum}
namespace game::ServerTools {

void Set(const Json& tools);  // replaces all earlier tools. Choices in them are kept

}  // namespace game::ServerTools
