// The basics of leagues, which the other files about leagues use.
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

// A public league doesn't change during a season: its owner's changes wait in the field `next` until the season is over.
// Call this for each league that comes from the database, to apply changes whose time has come. storeDueChanges
// saves them soon after.
function upToDate(league) {
  const next = league?.get('next');
  if (next?.from <= Date.now()) league.set({...settingsIn(next), next: null});
  return league;
}
// The address of a logo begins with the one that this request has used, whichever its owner has used.
const settingsIn = ({settings}) => ({...settings, ...(settings.logo && {logo: files.named(settings.logo.name())})});
// The league as its owner edits it, with the changes that still wait. Who may see it is decided by the present settings.
function asEdited(league) {
  const next = league.get('next'), {published, ...settings} = next ? settingsIn(next) : {};
  league.set(settings);
  return league;
}

// The database makes the lists of leagues. So waiting changes are stored there seconds after their time has come: some
// leagues with one statement, and if that fails, each with its own, so that one bad record doesn't hold up the others.
const EVERY = 5000, AT_ONCE = 50;  // ms between two rounds; leagues in one statement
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

// ---- Players who have joined a private league by its code. To have starred it isn't enough

const MOST_JOINED = 300;  // with more, the leagues that the player joined first are forgotten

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

// An event is a level in a mode, and a league has each only once. Its owner may move it within the league, so results are
// stored by level and mode, not by position.
const eventOf = (level, mode) => `${level} ${boardOf(mode)}`;
const eventsOfOrder = ({levelIds, gameModes}) => levelIds.map((level, index) => ({level, mode: gameModes[index], index, place: `${level}#${index}`, event: eventOf(level, gameModes[index])}));
const eventsIn = league => eventsOfOrder(league.attributes);

// Leaves out events that can't be driven now: the level's maker has deleted it, published it again without that mode, or not
// published it again since this server lost it.
async function playable(events) {
  const ids = [...new Set(events.map(one => one.level))];
  const levels = ids.length ? await sql('SELECT "objectId" AS id, "GameModeData" AS modes FROM "PublishedLevel" WHERE "objectId" = ANY($1) AND "IsPublished"', [ids]) : [];
  const there = new Set(levels.flatMap(({id, modes}) => Object.keys(modes ?? {}).map(tag => eventOf(id, tag))));
  return events.filter(one => there.has(one.event));
}

// ---- A player's way through a season

const progressOf = (user, league, rotationStart = rotationAt(league).start) => user && findOne('LevelGroupProgress', {leagueId: league.id, user, rotationStart});

// The events that the player has reached, as [event, how far]. Older records store them by position.
function reachedIn(league, progress) {
  const kept = progress?.get('places') ?? {};
  return eventsIn(league).map(one => [one, kept[one.event] ?? kept[one.place]]).filter(([, reached]) => reached);
}
// Events that the player hasn't reached are locked, except the first. The player may have begun when the league had another
// order, or a level that is gone now.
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
