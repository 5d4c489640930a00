// The periods of a level's boards, in milliseconds since 1970 and by the UTC calendar.
const HOUR = 3600 * 1000;
const MONTHS = {monthly: 1, quarterly: 3, yearly: 12};
const CADENCES = [...Object.keys(MONTHS), 'hourly', 'unlimited'];

// The start of the present period, or of the one that comes `ahead` periods later. Null for "unlimited".
function boundary(cadence, ahead) {
  const now = new Date(), months = MONTHS[cadence];
  if (cadence === 'hourly') return (Math.floor(now / HOUR) + ahead) * HOUR;
  return months ? Date.UTC(now.getUTCFullYear(), (Math.floor(now.getUTCMonth() / months) + ahead) * months) : null;
}

// The level's season in the fields that the game reads.
function seasonOf(level) {
  const cadence = level.get('LeaderboardRollover');
  if (!level.get('SeasonalLeaderboard')) return {levelId: level.id, seasonal: false};
  const periodStart = Math.max(boundary(cadence, 0), level.get('LeaderboardPeriodStart'));
  return {levelId: level.id, seasonal: true, cadence, periodStart, nextRolloverAt: boundary(cadence, 1)};
}

module.exports = {CADENCES, seasonOf};
