// Players who delete their account. It is deleted a week after they have asked for that, unless they log in again: see
// accounts.js. All records that name them are deleted too. What others use stays, without the name.
const {MASTER} = require('./checks');
const {find, findAll, each} = require('./records');
const {forget, letGoOfLevel, countWithoutMaker, letGoOfWorld, isPaintNamed} = require('./kept');
const {isClosed} = require('./worlds');
const {classes} = require('../schema');
const {sql} = require('../sql');
const {hourly} = require('../turns');

const HOUR = 3600 * 1000, GRACE = 7 * 24 * HOUR;

const goes = record => record.destroy(MASTER);
const staysNameless = (record, field) => forget([record], field);
const staysIf = isUsed => async (record, field) => await isUsed(record) ? staysNameless(record, field) : goes(record);

async function scriptStays(script, field) {
  for (const list of ['ScriptedModeIds', 'ModIds']) for (const level of await findAll('PublishedLevel', {[list]: script.id}))
    await level.save({ScriptCredits: level.get('ScriptCredits').map(credit => credit.id === script.id ? {...credit, ownerName: ''} : credit)}, MASTER);
  return staysNameless(script, field);
}

// Other players' trucks, levels, replays and boards may show this picture. So the picture stays, and only the words that its
// player wrote are deleted.
const WRITTEN = {userPrompt: '', editPrompt: '', truckName: '', selectedPills: {}, unknownWords: []};
function pictureStays(event, field) {
  for (const [key, nothing] of Object.entries(WRITTEN)) if (classes[event.className][key]) event.set(key, nothing);
  return staysNameless(event, field);
}
const pictureStaysIf = isUsed => async (event, field) => await isUsed(event) ? pictureStays(event, field) : goes(event);

// Kinds of pictures and sounds that others may show. No record says who uses them, so all of them stay. Posters are shown
// only to their own player, and leagues keep their logo's file themselves.
const OTHERS_SHOW = ['flag', 'tyres', 'replay_sticker', 'replay_sfx'];

// Players who raced against the one who leaves can still win a prize.
const RIVALS = `UPDATE "LevelGroupProgress" SET "hadRival" = true WHERE "leagueId" = $1 AND "rotationStart" = $2 AND "scoredAt" > 0 AND "user" <> $3`;
async function leavesSeason(progress) {
  const {leagueId, rotationStart, scoredAt, user} = progress.attributes;
  if (scoredAt) await sql(RIVALS, [leagueId, rotationStart, user.id]);
  return goes(progress);
}

const isLevelListed = level => level.get('IsPublished') && !level.get('IsHidden');

// A world passes to the player who got the first plot in it. Without an owner, nobody could open a closed world, or keep
// order in it. But anybody can give somebody a plot, so nobody gets many worlds, and theirs stand first in the lists.
const MOST_INHERITED = 10;
const FIRST_BUILDER = `WHERE "worldId" = $1 AND assigned <> $2 AND "deletedAt" IS NULL
  AND NOT EXISTS (SELECT 1 FROM "Ban" WHERE "user" = assigned AND scope IN ('world ' || $1, 'sessions ' || $2))
  AND (SELECT count(*) FROM "BuildWorld" WHERE "Owner" = assigned AND "isInherited") < ${MOST_INHERITED} ORDER BY "createdAt" LIMIT 1`;
async function worldPasses(world, field) {
  const [plot] = await find('BuildPlot', FIRST_BUILDER, [world.id, world.get('Owner').id]);
  if (plot) return sql('UPDATE "BuildWorld" SET "Owner" = $2, "isInherited" = true WHERE "objectId" = $1', [world.id, plot.get('assigned').id]);
  return world.get('listed') && !isClosed(world) ? staysNameless(world, field) : letGoOfWorld(world);
}

// All fields that point to a player, and what happens to such a record when that player leaves. Trucks are deleted before
// their paint.
const ENDS = {
  PublishedLevel: {Owner: (level, field) => isLevelListed(level) ? staysNameless(level, field) : letGoOfLevel(level)},
  Revision: {author: staysIf(revision => revision.get('isPublished'))},
  Rating: {User: goes},
  Leaderboards: {user: goes},
  LevelGroup: {Owner: staysIf(league => league.get('published') || league.get('plays') > 0)},
  LevelGroupLeaderboards: {user: goes},
  LevelGroupProgress: {user: leavesSeason},
  LevelGroupPost: {author: goes},
  CommunityLevelProp: {Owner: goes},
  CommunityGameMode: {Owner: (script, field) => script.get('IsPublished') ? scriptStays(script, field) : goes(script)},
  Replay: {user: goes},
  JoinCode: {user: goes},
  UserLiveryTruck: {user: goes},
  ZOZizizaEvent: {user: pictureStaysIf(isPaintNamed)},
  AIGenericEvent: {user: pictureStaysIf(event => OTHERS_SHOW.includes(event.get('targetKey')))},
  AITextureEvent: {user: pictureStays},
  ModerationNotice: {user: goes},
  EventRecord: {user: goes},
  EventWin: {user: goes},
  Ban: {user: goes, by: staysNameless},
  BuildWorld: {Owner: worldPasses},
  BuildPlot: {assigned: staysNameless},
  BuildReport: {reported: goes, reporter: staysNameless},
  SavedGame: {user: goes},
  FacebookScreenshot: {user: goes},
  Message: {to: goes},
  ContentReport: {reporter: staysNameless},
};
for (const [className, fields] of Object.entries(classes)) for (const [field, type] of Object.entries(fields))
  if (type === '_User' && !ENDS[className]?.[field]) throw new Error(`Say in cloud/leaving.js what becomes of ${className}.${field} when its player leaves.`);

// The account is deleted last. So if this fails halfway, the next run finishes it.
async function leave(user) {
  for (const [className, fields] of Object.entries(ENDS)) for (const [field, end] of Object.entries(fields))
    for await (const record of each(className, {[field]: user})) await end(record, field);
  await Parse.Object.destroyAll(await new Parse.Query(Parse.Session).equalTo('user', user).findAll(MASTER), MASTER);
  await countWithoutMaker(user);
  await sql(`UPDATE "KeptFile" SET owner = '' WHERE owner = $1`, [user.id]);
  await user.destroy(MASTER);
}

async function sweep() {
  for (const user of await new Parse.Query(Parse.User).lessThan('deletionMarkedAt', new Date(Date.now() - GRACE)).findAll(MASTER)) await leave(user);
}

hourly('Accounts stay that were to be deleted', sweep);
