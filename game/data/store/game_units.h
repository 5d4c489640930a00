#pragma once

#include <array>
#include <string>
#include <string_view>

namespace game {

enum class UnitSystem { Imperial, Metric };

// Speeds, masses and distances as the player counts them.
namespace GameUnits {

inline constexpr std::array SelectableNames{"Imperial", "Metric"};  // in the order of UnitSystem

UnitSystem Preference();  // from the save store; imperial without one
void SetPreference(UnitSystem);
inline bool IsMetric() { return Preference() == UnitSystem::Metric; }
UnitSystem Stored(int number);  // imperial for an unknown number

std::string SpeedFromMetresPerSecond(float);            // "36 KM/H", "22 MPH"
std::string MassFromKilograms(float);                   // "1,000 KG", "2,205 LB"
int DistanceFromMetres(float);                          // metres or feet; halves go to the even number
std::string LengthFromMetres(float, int decimals = 0);  // "12m", "39ft"
std::string Power(std::string_view number);             // "650 HP"
inline const char* DistanceLabel() { return IsMetric() ? "M" : "FT"; }

}  // namespace GameUnits
}  // namespace game
