// A league's standings begin anew with each rotation. All times in milliseconds since 1970; the game reckons the same way.
const DAY = 24 * 3600 * 1000;

// The rotation in which `at` lies. Without an end it never ends.
function rotationAt(league, at = Date.now()) {
  const anchor = league.get('rotationAnchor')?.getTime(), days = league.get('rotationPeriodDays') ?? 0;
  if (league.get('excludeFromRotation')) return {start: 0, days: 0};
  if (anchor === undefined || at < anchor) {  // until the anchor has passed, each day
    const start = Math.floor(at / DAY) * DAY;
    return {start, end: Math.min(start + DAY, anchor ?? Infinity), days: 1};
  }
  if (days < 1) return {start: anchor, days: 0};
  const start = anchor + Math.floor((at - anchor) / (days * DAY)) * days * DAY;
  return {start, end: start + days * DAY, days};
}

module.exports = {DAY, rotationAt};
