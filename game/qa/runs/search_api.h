#pragma once

#include "engine/core/task.h"
#include "engine/types/value.h"
#include "game/qa/automation/search.h"

// How tests find things: the class Search of their scripts.
namespace game {

constexpr double kPatience = 10;  // seconds for which they are looked for

// A test names things by a Search, by what stands on them, or by a description as in tours: "near=Volume; type=Slider".
Search SearchOf(const engine::Value&);

// What was found, as scripts see it: with name, path, text, value, place and so on.
engine::Value AsFound(const Sight&);
engine::Task<engine::Value> FindFor(Search, double seconds, int index = 0);  // none: the time was over

// Text("PLAY"), or "PLAY" at /menu/play: for people who look at a test's variables. None: it is neither a search nor found.
std::optional<std::string> DescribeFound(const engine::Value&);

}  // namespace game
