// The periods of a level's boards, in milliseconds since 1970 and by the UTC calendar.
const HOUR = 3600 * 1000;
const MONTHS = {monthly: 1, quarterly: 3, yearly: 12};
const CADENCES = [...Object.keys(MONTHS), 'hourly', 'unlimited'];

// The start of the period at this time, or of the one that comes `ahead` periods later. Null for "unlimited".
function boundary(cadence, ahead, at) {
  const time = new Date(at), months = MONTHS[cadence];
  if (cadence === 'hourly') return (Math.floor(at / HOUR) + ahead) * HOUR;
  return months ? Date.UTC(time.getUTCFullYear(), (Math.floor(time.getUTCMonth() / months) + ahead) * months) : null;
}

// The level's season at this time, in the fields that the game reads. Times before its first season count for that one.
function seasonOf(level, time = Date.now()) {
  const cadence = level.get('LeaderboardRollover'), first = level.get('LeaderboardPeriodStart');
  if (!level.get('SeasonalLeaderboard')) return {levelId: level.id, seasonal: false};
  const at = Math.max(time, first), periodStart = Math.max(boundary(cadence, 0, at), first);
  return {levelId: level.id, seasonal: true, cadence, periodStart, nextRolloverAt: boundary(cadence, 1, at)};
}

module.exports = {CADENCES, seasonOf};
