// Packs of props for the level editor. Only their owner can use them.
const {MASTER} = require('./checks');
const {define, defineDeletion, account, ownerOf, perMinute} = require('./rights');
const {cut, Text, Id, Words, Decimal, Bytes, Maybe, PAGE} = require('./forms');
const {findAll, findOne, readPage, holding, needPlace, inTurn, wire, upload} = require('./records');
const {EDITION, mayReplace} = require('./lineage');

const PACK = 'CommunityLevelProp', MOST_PACKS = 300;  // of one player

const vector = value => ({x: Number(value?.x) || 0, y: Number(value?.y) || 0, z: Number(value?.z) || 0});
const nameIn = request => cut(request.params.name, 100);

// Players recognise their packs only by name, so a player can't have two with the same name.
async function newName(name, owner, pack) {
  const others = (await findAll(PACK, {Owner: owner, Name: name})).filter(({id}) => id !== pack?.id);
  if (others.length) throw new Parse.Error(Parse.Error.DUPLICATE_VALUE, 'You have a pack with this name already.');
  return name;
}

// Older games know a pack's state by its name.
const editionOf = pack => pack.get('edition') ?? pack.get('Name');
const editionIn = request => request.params.edition || nameIn(request);

const VECTOR = {x: Decimal, y: Decimal, z: Decimal};
const PROPS = {
  ownId: Words(40), ...EDITION, name: Text(200), dataBytes: Bytes(48 << 20), screenshotBytes: Maybe(Bytes(8 << 20)), cameraOffset: Maybe(VECTOR), cameraRotation: Maybe(VECTOR), cameraFOV: Decimal,
};

// If the answer to an upload was lost, the next one finds the pack by `ownId`, the id that the player's machine gave to it.
define('SaveCommunityLevelProp', account, perMinute(30), PROPS, request => inTurn(`save ${request.user.id}`, async () => {
  const Owner = request.user, {ownId} = request.params, known = ownId && await findOne(PACK, {Owner, ownId});
  if (known && !mayReplace(editionOf(known), request.params)) return {changedSince: true};
  if (!known) await needPlace(PACK, {Owner}, MOST_PACKS);
  const pack = known || new Parse.Object(PACK, {Owner, ownId});
  pack.set('Name', await newName(nameIn(request), Owner, pack));
  const data = await upload(request, 'dataBytes', 'props.bin'), screenshot = await upload(request, 'screenshotBytes', 'Screenshot.jpg');
  if (!data) throw new Parse.Error(Parse.Error.VALIDATION_ERROR, 'The pack has no data.');
  if (screenshot) pack.set('Screenshot', screenshot);
  const {cameraOffset, cameraRotation, cameraFOV} = request.params;
  if (cameraOffset) pack.set({CameraOffset: vector(cameraOffset), CameraRotation: vector(cameraRotation), CameraFOV: Number(cameraFOV) || 0});
  return wire(await pack.save({Data: data, edition: editionIn(request)}, MASTER));
}));

define('RenameCommunityLevelProp', ownerOf(PACK, 'objectId'), perMinute(60), {objectId: Id, edition: Words(40), name: Text(200)}, async (request, pack) => {
  await pack.save({Name: await newName(nameIn(request), pack.get('Owner'), pack), edition: editionIn(request)}, MASTER);
  return pack.get('edition');
});

// The player's machines hear of it, so that none sends the pack again: see uploads.js.
defineDeletion('DeleteCommunityLevelProp', ownerOf(PACK, 'objectId'), perMinute(60), {objectId: Id}, async ({user}, pack) => {
  await user.save({deletedPacks: [...(await user.fetch(MASTER)).get('deletedPacks') ?? [], pack.id].slice(-MOST_PACKS)}, MASTER);
  await pack.destroy(MASTER);
});

define('GetOwnedCommunityLevelProps', account, perMinute(300), PAGE, async request => {
  const {records, next_page} = await readPage(request, PACK, 'WHERE "Owner" = $1 AND "Name" ILIKE $2 ORDER BY "createdAt" DESC', [request.user.id, holding(request.params.search)], 'Owner');
  return {props: records, next_page};
});
