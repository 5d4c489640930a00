#pragma once

#include <optional>
#include <string>

#include "engine/core/date_time.h"
#include "engine/net/parse/data.h"

// A level's boards may begin anew by the UTC calendar. The server does that; these dates are for showing and warning.
namespace game {

class PublishedLevel;

enum class RolloverCadence { Monthly, Quarterly, Yearly, Unlimited, Hourly };
std::optional<RolloverCadence> ParseCadence(std::string_view wire);
std::string_view WireTextOf(RolloverCadence);

// Nothing for Unlimited.
std::optional<engine::DateTime> PeriodStartAtOrBefore(RolloverCadence, engine::DateTime utc);
std::optional<engine::DateTime> PeriodStartAfter(RolloverCadence, engine::DateTime utc);

struct RolloverSettings {
    std::string levelId;
    bool seasonal = false;  // false: one leaderboard for all time
    RolloverCadence cadence = RolloverCadence::Monthly;
    std::optional<engine::DateTime> periodStartUtc = {}, nextRolloverUtc = {};

    static RolloverSettings FromLevel(const PublishedLevel&, engine::DateTime now = engine::DateTime::Now());
    bool EndsSeasonNow(RolloverCadence next, engine::DateTime now = engine::DateTime::Now()) const;
};
RolloverSettings ParseSettings(const engine::Parse::Map&);

struct PastPeriod {
    engine::DateTime startUtc, endUtc;
    std::optional<RolloverCadence> cadence;
};

struct PeriodHistory {
    RolloverSettings current;
    std::vector<PastPeriod> periods;
};

// In the player's language and time zone.
std::string SeasonStatus(const RolloverSettings&);
std::string FormatRolloverInstant(engine::DateTime utc);

}  // namespace game
