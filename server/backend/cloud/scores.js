// The possible scores in each mode. Runs with other scores are refused.
const TIMED = ['Drag', 'Pointtopoint', 'Floorislava'];  // milliseconds, the lowest leads; all others are points
const LEAST_TIME = 1000, MOST_TIME = 24 * 3600 * 1000, MOST_POINTS = 50_000_000;

// A mode has a tag, such as "FREESTYLE", and its board a name, such as "Freestyle".
const boardOf = tag => tag.toUpperCase() === 'DRAGRACE' ? 'Drag' : tag.charAt(0).toUpperCase() + tag.slice(1).toLowerCase();
const BOARDS = ['Freestyle', 'Drag', 'Pointtopoint', 'Floorislava', 'Challenge', 'Rumble', 'Scripted'];
const isTimed = mode => TIMED.includes(mode);
// Boards are sorted by this number, the lowest first. schema.js has the same in SQL for the database's indexes.
const worth = (mode, score) => isTimed(mode) ? score : -score;
const WORTH = `(CASE WHEN "GameMode" IN (${TIMED.map(mode => `'${mode}'`)}) THEN "LevelScore" ELSE -"LevelScore" END)`;
// By how much the first score is better than the second; negative if it is worse.
const lead = (mode, score, other) => worth(mode, other) - worth(mode, score);
const isPossible = (mode, score) => isTimed(mode) ? score >= LEAST_TIME && score <= MOST_TIME : score <= MOST_POINTS;

module.exports = {BOARDS, boardOf, isTimed, worth, WORTH, lead, isPossible};
