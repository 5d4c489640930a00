// The league behind the game's button FLOOR IS LAVA. The backend makes it once, at its first start, out of the courses that come
// with it; from then on administrators arrange it like any league.
const {createHash, randomBytes} = require('node:crypto');
const fs = require('node:fs');
const path = require('node:path');
const {MASTER} = require('./checks');
const {findByIds, findOne, byId} = require('./records');
const {fill} = require('./forms');
const {LEVEL, saveLevel} = require('./levels');
const {LEAGUE, saveLeague} = require('./leagues');

const FOLDER = path.join(__dirname, '..', 'courses');  // the game writes it: see its README
const SETTING = 'floorIsLavaGroupId', MODE = 'FLOORISLAVA', SEASON = 30;  // days
const MODE_NUMBER = 8;  // in the game's LevelQuery::GameMode
const OWNER = 'Gravelmaw', EDITOR_VERSION = 7;

const bytes = data => data.toString('base64');

function courses() {
  const lines = fs.readFileSync(path.join(FOLDER, 'list.txt'), 'utf8').trim().split('\n');
  return lines.map(line => {
    const [file, name, description] = line.split(' | ');
    const data = fs.readFileSync(path.join(FOLDER, `${file}.level`)), picture = fs.readFileSync(path.join(FOLDER, `${file}.jpg`));
    return {name, description, data, picture, print: createHash('sha256').update(data).digest('hex').slice(0, 16)};
  });
}

// An account that owns the courses. Its password is random and not stored. Its name varies, since a player may have taken
// the first choice.
async function newOwner() {
  const isTaken = await findOne('_User', {loginName: OWNER.toLowerCase()});
  const username = isTaken ? `${OWNER} ${randomBytes(3).toString('hex')}` : OWNER;
  return new Parse.User().save({username, password: randomBytes(30).toString('hex')}, MASTER);
}

// Players find the level only through the league.
async function publish(owner, {name, description, data, picture, print}) {
  const saved = await saveLevel({user: owner, params: fill(LEVEL, {
    name, description, gameModes: [MODE_NUMBER], gameModeData: {[MODE]: 1}, levelEditorVersion: EDITOR_VERSION, revisionText: print, isPublished: true,
    levelDataBytes: bytes(data), levelDataBytesBinary: bytes(data), thumbnailBytes: bytes(picture), screenshotBytes: bytes(picture),
  })});
  const level = await byId('PublishedLevel', saved.level.objectId);
  return (await level.save({IsHidden: true}, MASTER)).id;
}

async function found(all) {
  const owner = await newOwner(), levelIds = [];
  for (const course of all) levelIds.push(await publish(owner, course));
  const {levelGroupId} = await saveLeague({user: owner, params: fill(LEAGUE, {
    levelIds, gameModes: levelIds.map(() => MODE), displayName: 'Floor is Lava', groupName: 'Floor is Lava', published: false,
    resetPeriodDays: SEASON,
  })});
  await new Parse.Object('GameSettings').save({Key: SETTING, Value: levelGroupId}, MASTER);
}

// A course that has changed becomes a new level in the old one's place, so that no old time stands beside new ones. Points of
// this season stay, and players go on from where they were, as after any change of a league's events.
async function renew(all, league) {
  const owner = league.get('Owner'), levelIds = [...league.get('levelIds')];
  const places = new Map((await findByIds('PublishedLevel', levelIds)).map(level => [level.get('Name'), levelIds.indexOf(level.id)]));
  let isChanged = false;
  for (const course of all) {
    const place = places.get(course.name);
    if (place === undefined || await findOne('Revision', {levelId: levelIds[place], revisionText: course.print})) continue;
    levelIds[place] = await publish(owner, course);
    isChanged = true;
  }
  if (isChanged) await saveLeague({user: owner, params: {levelGroupId: league.id, levelIds, gameModes: league.get('gameModes')}});
}

const setting = () => findOne('GameSettings', {Key: SETTING});

// Runs before anybody plays, in one process only: a second backend on the same data would make a second league.
async function prepare() {
  const known = await setting();
  return known ? renew(courses(), await byId('LevelGroup', known.get('Value'))) : found(courses());
}

const config = async () => ({[SETTING]: (await setting())?.get('Value') ?? ''});
const isOurs = async league => league.id === (await config())[SETTING];

module.exports = {prepare, config, isOurs};
