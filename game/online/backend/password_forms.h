#pragma once

#include <exception>
#include <string>
#include <string_view>

#include "game/framework/localization/language_key.h"

// What players read where they type a password. Whoever runs the server can read it, and would like to get that of another server, too.
namespace game {

// Which server gets the password: each form says so. It names servers as players have typed them on this machine, and takes nothing from
// a server. Empty: there is none to log in to.
std::string WhoReadsPasswords();

// What went wrong. A server's own words stand in quotes, or it could answer there in the name of the game.
LanguageKey WhyRefused(const std::exception_ptr&);
std::string OnOneLine(std::string_view ofServer, std::size_t most);  // bytes

}  // namespace game
