// The league behind the game's button FLOOR IS LAVA. The backend makes it once, at its first start, out of the courses that come
// with it; from then on administrators arrange it like any league. A course that has changed since gets a new revision.
const {createHash, randomBytes} = require('node:crypto');
const fs = require('node:fs');
const path = require('node:path');
const {MASTER} = require('./checks');
const {findAll, findOne, byId} = require('./records');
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

async function publish(owner, {name, description, data, picture, print}, level) {
  const saved = await saveLevel({user: owner, params: fill(LEVEL, {
    name, description, gameModes: [MODE_NUMBER], gameModeData: {[MODE]: 1}, levelEditorVersion: EDITOR_VERSION, revisionText: print, isPublished: true,
    levelDataBytes: bytes(data), levelDataBytesBinary: bytes(data), thumbnailBytes: bytes(picture), screenshotBytes: bytes(picture),
  })}, level);
  return saved.level.objectId;
}

async function found(all) {
  const owner = await newOwner(), levelIds = [];
  for (const course of all) levelIds.push(await publish(owner, course));
  // Players find these levels only through the league.
  for (const level of await findAll('PublishedLevel', {Owner: owner})) await level.save({IsHidden: true}, MASTER);
  const {levelGroupId} = await saveLeague({user: owner, params: fill(LEAGUE, {
    levelIds, gameModes: levelIds.map(() => MODE), displayName: 'Floor is Lava', groupName: 'Floor is Lava', published: false,
    resetPeriodDays: SEASON,
  })});
  await new Parse.Object('GameSettings').save({Key: SETTING, Value: levelGroupId}, MASTER);
}

async function renew(all, league) {
  const owner = league.get('Owner'), known = new Map((await findAll('PublishedLevel', {Owner: owner})).map(level => [level.get('Name'), level]));
  for (const course of all) {
    const level = known.get(course.name);
    if (level && !await findOne('Revision', {levelId: level.id, revisionText: course.print})) await publish(owner, course, level);
  }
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
