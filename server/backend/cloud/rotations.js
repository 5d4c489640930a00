// A league's standings begin anew with each season. All times are milliseconds since 1970.
//
// Its field `schedule` says when: from `from` on seasons last `days`, the first of them until `end`; without days, for ever. What
// is over is never touched again, since results are known by the start of their season, and prizes depend on its length.
const DAY = 24 * 3600 * 1000;
const midnightBefore = at => Math.floor(at / DAY) * DAY;

const lasting = (days, from, end) => days ? {from, end, days} : {from, days};

const firstSchedule = days => {
  const today = midnightBefore(Date.now());
  return [days ? lasting(days, today, today + days * DAY) : lasting(0, 0)];
};

// Leagues that were saved before there was a schedule have these three fields.
function scheduleOf(league) {
  const start = league.get('rotationAnchor')?.getTime() ?? 0, days = league.get('excludeFromRotation') ? 0 : league.get('rotationPeriodDays') ?? 0;
  return league.get('schedule') ?? [days ? lasting(days, start, start + days * DAY) : lasting(0, 0)];
}

// The season in which `at` lies. Without an end it never ends.
function rotationAt(league, at = Date.now()) {
  const schedule = scheduleOf(league), {from, end, days} = schedule.findLast(one => one.from <= at) ?? schedule[0];
  if (!days) return {start: from, days};
  if (at < end) return {start: from, end, days};
  const start = end + Math.floor((at - end) / (days * DAY)) * days * DAY;
  return {start, end: start + days * DAY, days};
}

// With another length from the next season on, or from now on if the running one may change. The running one keeps its start and
// its results, and is never shorter than its days say. Otherwise an owner could end it, and win its prize, again and again.
function rescheduled(league, days, atOnce) {
  const running = rotationAt(league), from = atOnce ? running.start : running.end;
  const earlier = scheduleOf(league).filter(one => one.from < from);
  if (!atOnce) return [...earlier, lasting(days, from, from + days * DAY)];
  const first = running.days ? running.start : midnightBefore(Date.now()), length = days * DAY;
  return [...earlier, lasting(days, from, first + (Math.floor((Date.now() - first) / length) + 1) * length)];
}

// As the game reckons: seasons of so many days, counted from the anchor.
const periodOf = ({start, end, days}) => ({excludeFromRotation: !days, rotationPeriodDays: days, rotationAnchor: new Date(days ? end - days * DAY : start)});

module.exports = {DAY, firstSchedule, rotationAt, rescheduled, periodOf};
