#pragma once

#include <array>
#include <string>

namespace game {

// How numbers and dates are written somewhere. The patterns are those of composite_format.h.
struct CultureInfo {
    std::string decimalSeparator = ".", groupSeparator = ",", currency = "$";

    std::string shortDate = "M/d/yyyy", longDate = "dddd, MMMM d, yyyy";
    std::string shortTime = "h:mm tt", longTime = "h:mm:ss tt";
    std::string am = "AM", pm = "PM";
    std::array<std::string, 7> days{"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
    std::array<std::string, 7> shortDays{"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    std::array<std::string, 12> months{"January", "February", "March",     "April",   "May",      "June",
                                       "July",    "August",   "September", "October", "November", "December"};
    std::array<std::string, 12> shortMonths{"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                            "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

    static const CultureInfo& English();    // of the United States. Numbers and dates in texts are written like this
    static const CultureInfo& Invariant();  // independent of any country

    // By Windows locale identifier; English for an unknown one. Main thread only.
    static const CultureInfo& Get(int cultureCode);
    static bool IsNeutral(int cultureCode);  // a language without a country
};

}  // namespace game
