// In a private league, and in one that never ends, the owner's changes apply at once. So its players are told how the season
// now differs from its beginning, in one announcement that is replaced at the next change.
const {isDeepStrictEqual} = require('node:util');
const {MASTER} = require('./checks');
const {findAll} = require('./records');
const {eventsIn} = require('./league_records');
const {rotationAt} = require('./rotations');
const {sql} = require('../sql');

const rulesOf = league => {
  const {end = 0} = rotationAt(league);
  return {end, failures: league.get('mechanicalFailures'), events: eventsIn(league).map(({level, mode, event}) => ({level, mode, event}))};
};

async function hasOthers(league) {
  if (league.get('wasJoined')) return true;
  const raced = 'SELECT 1 FROM "LevelGroupProgress" WHERE "leagueId" = $1 AND "rotationStart" = $2 AND "scoredAt" > 0 AND "user" <> $3 LIMIT 1';
  return (await sql(raced, [league.id, rotationAt(league).start, league.get('Owner')?.id ?? ''])).length > 0;
}

async function named(events) {
  const levels = await sql('SELECT "objectId" AS id, "Name" AS name FROM "PublishedLevel" WHERE "objectId" = ANY($1)', [events.map(one => one.level)]);
  const names = new Map(levels.map(level => [level.id, level.name]));
  return events.map(({level, mode}) => ({name: names.get(level) ?? '', mode}));
}

async function differenceOf(before, now) {
  const lacks = events => one => !events.some(other => other.event === one.event);
  const added = now.events.filter(lacks(before.events)), removed = before.events.filter(lacks(now.events));
  return {
    ...(now.end !== before.end && {end: now.end}), ...(now.failures !== before.failures && {failures: now.failures}),
    ...(added.length && {added: await named(added)}), ...(removed.length && {removed: await named(removed)}),
  };
}

// `change` makes changes to the league, which the caller then saves. After that, the caller runs the returned function,
// which tells the players.
async function noting(league, change) {
  const before = rulesOf(league), {start} = rotationAt(league);
  change();
  const known = league.get('began');
  if (isDeepStrictEqual(before, rulesOf(league)) || !await hasOthers(league)) return () => {};
  const began = known?.start === start ? known : {start, ...before};
  league.set('began', began);
  return async () => {
    const difference = await differenceOf(began, rulesOf(league));
    const told = (await findAll('LevelGroupPost', {leagueId: league.id, rotationStart: start})).filter(post => post.get('change'));
    for (const post of told) await post.destroy(MASTER);
    if (!Object.keys(difference).length) return;
    const post = {leagueId: league.id, author: league.get('Owner'), rotationStart: start, reactions: {}, message: 'The season has changed.', change: difference};
    await new Parse.Object('LevelGroupPost', post).save(null, MASTER);
  };
}

module.exports = {noting};
