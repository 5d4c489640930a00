// Packs of props for the level editor. Only their owner can use them.
const {MASTER} = require('./checks');
const {define, defineDeletion, account, ownerOf, perMinute} = require('./rights');
const {cut, Text, Id, Decimal, Bytes, Maybe, PAGE} = require('./forms');
const {findAll, readPage, holding, needPlace, wire, upload} = require('./records');

const PACK = 'CommunityLevelProp', MOST_PACKS = 300;  // of one player

const vector = value => ({x: Number(value?.x) || 0, y: Number(value?.y) || 0, z: Number(value?.z) || 0});
const nameIn = request => cut(request.params.name, 100);

// Players recognise their packs only by name, so a player can't have two with the same name.
async function newName(name, owner, pack) {
  const others = (await findAll(PACK, {Owner: owner, Name: name})).filter(({id}) => id !== pack?.id);
  if (others.length) throw new Parse.Error(Parse.Error.DUPLICATE_VALUE, 'You have a pack with this name already.');
  return name;
}

const VECTOR = {x: Decimal, y: Decimal, z: Decimal};
const PROPS = {
  name: Text(200), dataBytes: Bytes(48 << 20), screenshotBytes: Maybe(Bytes(8 << 20)), cameraOffset: Maybe(VECTOR), cameraRotation: Maybe(VECTOR), cameraFOV: Decimal,
};

define('SaveCommunityLevelProp', account, perMinute(30), PROPS, async request => {
  await needPlace(PACK, {Owner: request.user}, MOST_PACKS);
  const pack = new Parse.Object(PACK, {Owner: request.user, Name: await newName(nameIn(request), request.user)});
  const data = await upload(request, 'dataBytes', 'props.bin'), screenshot = await upload(request, 'screenshotBytes', 'Screenshot.jpg');
  if (!data) throw new Parse.Error(Parse.Error.VALIDATION_ERROR, 'The pack has no data.');
  if (screenshot) pack.set('Screenshot', screenshot);
  const {cameraOffset, cameraRotation, cameraFOV} = request.params;
  if (cameraOffset) pack.set({CameraOffset: vector(cameraOffset), CameraRotation: vector(cameraRotation), CameraFOV: Number(cameraFOV) || 0});
  return wire(await pack.save({Data: data}, MASTER));
});

define('RenameCommunityLevelProp', ownerOf(PACK, 'objectId'), perMinute(60), {objectId: Id, name: Text(200)}, async (request, pack) => {
  await pack.save({Name: await newName(nameIn(request), pack.get('Owner'), pack)}, MASTER);
  return true;
});

defineDeletion('DeleteCommunityLevelProp', ownerOf(PACK, 'objectId'), perMinute(60), {objectId: Id});

define('GetOwnedCommunityLevelProps', account, perMinute(300), PAGE, async request => {
  const {records, next_page} = await readPage(request, PACK, 'WHERE "Owner" = $1 AND "Name" ILIKE $2 ORDER BY "createdAt" DESC', [request.user.id, holding(request.params.search)], 'Owner');
  return {props: records, next_page};
});
