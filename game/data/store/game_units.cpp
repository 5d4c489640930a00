#include "game/data/store/game_units.h"

#include <fmt/format.h>

#include "engine/core/maths.h"
#include "game/data/store/settings.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"

namespace game::GameUnits {

using Database::SystemPropertyEnum;

// The store keeps its settings in memory, so nothing is kept here that a restored store could leave stale.
UnitSystem Preference() {
    const auto setting = Database::GetSystemProperty(SystemPropertyEnum::Units);
    return Stored(setting ? setting->valInt : 0);
}

void SetPreference(UnitSystem units) {
    if (units != Preference()) Database::SetSystemProperty(SystemPropertyEnum::Units, int(units));
}

UnitSystem Stored(int number) { return number == int(UnitSystem::Metric) ? UnitSystem::Metric : UnitSystem::Imperial; }

std::string SpeedFromMetresPerSecond(float speed) {
    return IsMetric() ? FormatNumber(speed * 3.6f, "0") + " KM/H" : FormatNumber(speed * 2.23694f, "0") + " MPH";
}

std::string MassFromKilograms(float mass) {
    return IsMetric() ? FormatNumber(mass, "N0") + " KG" : FormatNumber(mass * 2.20462f, "N0") + " LB";
}

static constexpr float kFeet = 3.28084f;  // in a metre

int DistanceFromMetres(float metres) { return engine::RoundToInt(IsMetric() ? metres : metres * kFeet); }

std::string LengthFromMetres(float metres, int decimals) {
    return IsMetric() ? fmt::format("{:.{}f}m", metres, decimals) : fmt::format("{:.{}f}ft", metres * kFeet, decimals);
}

std::string Power(std::string_view number) {
    return Language::GetTranslation(LanguageKey("power_value", "{0} HP").With(std::string(number)));
}

}  // namespace game::GameUnits
