// How much a request may bring, before anybody reads it.
const express = require('express');
const {hasRoom} = require('./files');

const LARGEST = '256kb';
const MOST_PIECES = 50_000;  // values of one body: reading a million of them stops everybody for half a second
const LEAST_ROOM = 64 << 20;  // bytes of the disk

// Functions that may bring more, from accounts only.
const LARGE = {
  SaveLevel_v6: '64mb', SaveCommunityLevelProp: '64mb', SaveCommunityGameMode: '4mb', UploadScreenshot: '8mb', SaveGame: '32mb',
  AI_CreateLivery: '2mb', AI_EditLivery: '2mb', AI_Generate: '1mb', UploadUserLiveryTruck_v2: '1mb', ScriptAI_Turn: '2mb',
  buildworld_saveState_v2: '64mb', buildplot_save_v2: '16mb', buildworld_setScreenshot: '8mb',
};

async function isAccount(request) {
  const sessionToken = request.get('X-Parse-Session-Token');
  if (!sessionToken) return false;
  const session = await new Parse.Query(Parse.Session).equalTo('sessionToken', sessionToken).first({useMasterKey: true});
  return session !== undefined && !(session.get('expiresAt') < new Date());
}

function countPieces(request, response, body) {
  let pieces = 0;
  for (let at = body.indexOf(','); at >= 0 && pieces <= MOST_PIECES; at = body.indexOf(',', at + 1)) pieces++;
  if (pieces > MOST_PIECES) throw new Error('Too many values');
}

const json = limit => express.json({limit, type: () => true, verify: countPieces});

// What it has read, the server does not read again. What it leaves alone must keep to LARGEST.
function largeBodies() {
  const router = express.Router();
  const forAccounts = (route, read) => router.post(route, async (request, response, next) => await isAccount(request) ? read(request, response, next) : next());
  for (const [name, limit] of Object.entries(LARGE)) forAccounts(`/functions/${name}`, json(limit));
  forAccounts('/files/:name', express.raw({limit: '64mb', type: () => true}));
  return router;
}

const isBareFile = value => value?.__type === 'File' && typeof value.url !== 'string';
const holdsBareFile = value => typeof value === 'object' && value !== null && (isBareFile(value) || Object.values(value).some(holdsBareFile));

// A file without an address would end the server when it tells of the record.
function wholeFiles() {
  const router = express.Router();
  router.use(['/users', '/classes'], json(LARGEST), (request, response, next) =>
    holdsBareFile(request.body) ? response.status(400).json({code: 142, error: 'A file has no address.'}) : next());
  return router;
}

// A database that finds no room ends, and does not start again.
async function needRoom(request, response, next) {
  if (request.method === 'GET' || await hasRoom(LEAST_ROOM)) next();
  else response.status(503).json({code: 1, error: 'The server is full.'});
}

module.exports = {LARGEST, largeBodies, wholeFiles, needRoom};
