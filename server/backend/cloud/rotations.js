// The seasons of a league. Its standings start from zero in each one. All times are milliseconds since 1970.
//
// The league's field `schedule` is a list of periods {from, end, days}: seasons last `days` from `from` on, and the first of
// them ends at `end`. Without days, the season never ends. Periods of the past never change, since results are stored by the
// start of their season, and prizes depend on its length.
const DAY = 24 * 3600 * 1000;
const midnightBefore = at => Math.floor(at / DAY) * DAY;

const lasting = (days, from, end) => days ? {from, end, days} : {from, days};

const firstSchedule = days => {
  const today = midnightBefore(Date.now());
  return [days ? lasting(days, today, today + days * DAY) : lasting(0, 0)];
};

// Leagues without a schedule are older ones, which have these three fields.
function scheduleOf(league) {
  const start = league.get('rotationAnchor')?.getTime() ?? 0, days = league.get('excludeFromRotation') ? 0 : league.get('rotationPeriodDays') ?? 0;
  return league.get('schedule') ?? [days ? lasting(days, start, start + days * DAY) : lasting(0, 0)];
}

// The season that contains the time `at`. Without `end`, it never ends.
function rotationAt(league, at = Date.now()) {
  const schedule = scheduleOf(league), {from, end, days} = schedule.findLast(one => one.from <= at) ?? schedule[0];
  if (!days) return {start: from, days};
  if (at < end) return {start: from, end, days};
  const start = end + Math.floor((at - end) / (days * DAY)) * days * DAY;
  return {start, end: start + days * DAY, days};
}

// The league's schedule with another length of seasons: from the next season on, or with `atOnce` from the running one on.
// The running season keeps its start and its results, and always lasts its full number of days. Otherwise an owner could end
// it, and win its prize, again and again.
function rescheduled(league, days, atOnce) {
  const running = rotationAt(league), from = atOnce ? running.start : running.end;
  const earlier = scheduleOf(league).filter(one => one.from < from);
  if (!atOnce) return [...earlier, lasting(days, from, from + days * DAY)];
  const first = running.days ? running.start : midnightBefore(Date.now()), length = days * DAY;
  return [...earlier, lasting(days, from, first + (Math.floor((Date.now() - first) / length) + 1) * length)];
}

// In the fields that the game reads: seasons of so many days, counted from the anchor.
const periodOf = ({start, end, days}) => ({excludeFromRotation: !days, rotationPeriodDays: days, rotationAnchor: new Date(days ? end - days * DAY : start)});

module.exports = {DAY, firstSchedule, rotationAt, rescheduled, periodOf};
