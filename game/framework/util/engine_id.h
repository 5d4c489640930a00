#pragma once

#include <string>
#include <string_view>

#include "game/framework/names.h"

// Who this machine is, in reports and towards people. The same at every start. Any thread.
namespace VYRFramework::EngineID {

const std::string& ID();
std::string ShortID();  // "SteepCrimsonSnail07"

std::string ShortIdOf(std::string_view id);

}  // namespace VYRFramework::EngineID
