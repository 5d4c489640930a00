#pragma once

#include <string>

// Seconds as displays show them.
namespace game::TimeHelperS {

std::string MMSS(float seconds);      // "01:15"
std::string MSSmm(float seconds);     // "1:01.50"; below a minute as SSmmmDot
std::string SSmmmDot(float seconds);  // "07.250"
std::string SmmmDot(float seconds);   // "7.250"; from ten seconds on as SSmmmDot

}  // namespace game::TimeHelperS
