// What all that concerns a league begins with.
const {setTimeout: sleep} = require('node:timers/promises');
const {MASTER, isAdmin, isOwner} = require('./checks');
const {findByIds, findOne, byId, inTurn} = require('./records');
const files = require('../files');
const {classes} = require('../schema');
const {sql} = require('../sql');
const {boardOf} = require('./scores');
const {rotationAt} = require('./rotations');

const manages = (request, league) => isOwner(request, league) || isAdmin(request);

// ---- Leagues as they stand

// A public league's season is a promise: what its owner changes meanwhile waits in `next` until that is over. Call this for each
// league that comes from the database. What it sets is saved with the owner's next changes.
function upToDate(league) {
  const next = league?.get('next');
  if (next?.from <= Date.now()) league.set({...settingsIn(next), next: null});
  return league;
}
// A logo has the address under which this request reaches us, whichever its owner has asked.
const settingsIn = ({settings}) => ({...settings, ...(settings.logo && {logo: files.named(settings.logo.name())})});
// For its owner, who goes on with what they have saved. Who may see it doesn't depend on what they edit.
function asEdited(league) {
  const next = league.get('next'), {published, ...settings} = next ? settingsIn(next) : {};
  league.set(settings);
  return league;
}

// Lists are made in the database. So changes whose time has come are stored there within seconds: some with one statement, and if that
// fails, each with its own, so that they don't wait for one that can't be stored.
const EVERY = 5000, AT_ONCE = 50;  // ms; leagues
const CHANGES = ['levelIds', 'gameModes', 'revisionIds', 'groupName', 'displayName', 'description', 'tags', 'published', 'mechanicalFailures', 'collage', 'logo'];
const READ = {String: key => `->> '${key}'`, Array: key => `-> '${key}'`, Boolean: key => `->> '${key}'`, File: key => `-> '${key}' ->> 'name'`};
const changed = key => {
  const type = classes.LevelGroup[key], value = `(next -> 'settings' ${READ[type](key)})${type === 'Boolean' ? '::boolean' : ''}`;
  return `"${key}" = CASE WHEN next -> 'settings' ? '${key}' THEN ${value} ELSE "${key}" END`;
};
const STORE_DUE = `
  UPDATE "LevelGroup" SET ${CHANGES.map(changed).join(', ')}, next = NULL, "updatedAt" = $2
  WHERE "objectId" IN (SELECT "objectId" FROM "LevelGroup" WHERE "objectId" = ANY($3) AND (next ->> 'from')::float8 <= $1 FOR UPDATE SKIP LOCKED)`;
const store = ids => sql(STORE_DUE, [Date.now(), new Date(), ids]);

async function storeDueChanges() {
  const due = (await sql(`SELECT "objectId" AS id FROM "LevelGroup" WHERE (next ->> 'from')::float8 <= $1`, [Date.now()])).map(one => one.id), failed = [];
  for (let at = 0; at < due.length; at += AT_ONCE) {
    const some = due.slice(at, at + AT_ONCE);
    await store(some).catch(async () => { for (const id of some) await store([id]).catch(error => failed.push(`${id}: ${error.message}`)); });
  }
  if (failed.length) throw new Error(`${failed.length} can't be stored, such as ${failed[0]}`);
}
(async () => {
  for (let last, trouble; ; last = trouble) {
    await sleep(EVERY, undefined, {ref: false});
    trouble = await storeDueChanges().then(() => '', error => `Leagues wait for their next season: ${error.message}`);
    if (trouble && trouble !== last) console.error(trouble);
  }
})();

const leaguesByIds = async ids => (await findByIds('LevelGroup', ids, 'Owner')).map(upToDate);
const leagueByCode = async inviteCode => upToDate(await findOne('LevelGroup', {inviteCode}, 'Owner'));
const askedLeague = async request => upToDate(await byId('LevelGroup', request.params.levelGroupId));

// ---- Who comes back to a private league: whoever has opened it by its code. To have starred it isn't enough

const MOST_JOINED = 300;  // after that, the leagues joined first are forgotten

const joinedBy = async user => (await user.fetch(MASTER)).get('joinedLevelGroups') ?? [];

async function join(user, league) {
  if (!user || league.get('Owner')?.id === user.id) return;
  await inTurn(`joined ${user.id}`, async () => {
    const joined = await joinedBy(user);
    if (!joined.includes(league.id)) await user.save({joinedLevelGroups: [...joined, league.id].slice(-MOST_JOINED)}, MASTER);
  });
  await sql('UPDATE "LevelGroup" SET "wasJoined" = true WHERE "objectId" = $1 AND "wasJoined" IS NOT TRUE', [league.id]);
}

// ---- Events

// An event is a level in a mode: a league has each once. Its owner may move it, so results are kept by this, not by its place.
const eventOf = (level, mode) => `${level} ${boardOf(mode)}`;
const eventsOfOrder = ({levelIds, gameModes}) => levelIds.map((level, index) => ({level, mode: gameModes[index], index, place: `${level}#${index}`, event: eventOf(level, gameModes[index])}));
const eventsIn = league => eventsOfOrder(league.attributes);

// A level's maker may delete it, or publish it anew without the mode. Then the event is passed over.
async function playable(events) {
  const ids = [...new Set(events.map(one => one.level))];
  const levels = ids.length ? await sql('SELECT "objectId" AS id, "GameModeData" AS modes FROM "PublishedLevel" WHERE "objectId" = ANY($1)', [ids]) : [];
  const there = new Set(levels.flatMap(({id, modes}) => Object.keys(modes ?? {}).map(tag => eventOf(id, tag))));
  return events.filter(one => there.has(one.event));
}

// ---- A player's way through a season

const progressOf = (user, league, rotationStart = rotationAt(league).start) => user && findOne('LevelGroupProgress', {leagueId: league.id, user, rotationStart});

// The events that the player has reached, as [event, how far]. Some seasons began when they were kept by place.
function reachedIn(league, progress) {
  const kept = progress?.get('places') ?? {};
  return eventsIn(league).map(one => [one, kept[one.event] ?? kept[one.place]]).filter(([, reached]) => reached);
}
// All events after the first one that the player hasn't reached are locked. They may have begun when the league had another order,
// or when a level was still there.
async function isOpen(league, progress, asked) {
  const kept = progress?.get('places') ?? {}, isReached = one => Boolean(kept[one.event] ?? kept[one.place]);
  const orders = [league.attributes, ...league.get('earlierOrders') ?? []].map(eventsOfOrder);
  const there = new Set((await playable(orders.flat())).map(one => one.event)), isLocking = one => !isReached(one) && there.has(one.event);
  return isReached(asked) || orders.some(events => events.find(one => one.event === asked.event || isLocking(one))?.event === asked.event);
}
const reached = async (league, progress) => (await playable(reachedIn(league, progress).map(([one]) => one))).length;

module.exports = {
  manages, upToDate, asEdited, leaguesByIds, leagueByCode, askedLeague, joinedBy, join, eventOf, eventsIn, playable, progressOf, reachedIn, reached, isOpen,
};
