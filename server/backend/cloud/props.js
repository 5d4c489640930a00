// Packs of props. Each is for its owner alone.
const {MASTER, signedIn, text} = require('./checks');
const {findAll, owned, wire, page, sortedBy, mentions, upload} = require('./records');

const PACK = 'CommunityLevelProp';

const vector = value => ({x: Number(value?.x) || 0, y: Number(value?.y) || 0, z: Number(value?.z) || 0});
const nameIn = request => text(request, 'name').slice(0, 100);

Parse.Cloud.define('SaveCommunityLevelProp', async request => {
  const pack = new Parse.Object(PACK, {Owner: signedIn(request), Name: nameIn(request)});
  const data = await upload(request, 'dataBytes', 'props.bin'), screenshot = await upload(request, 'screenshotBytes', 'Screenshot.jpg');
  if (!data) throw new Parse.Error(Parse.Error.VALIDATION_ERROR, 'The pack has no data.');
  if (screenshot) pack.set('Screenshot', screenshot);
  const {cameraOffset, cameraRotation, cameraFOV} = request.params;
  if (cameraOffset) pack.set({CameraOffset: vector(cameraOffset), CameraRotation: vector(cameraRotation), CameraFOV: Number(cameraFOV) || 0});
  return wire(await pack.save({Data: data}, MASTER));
});

Parse.Cloud.define('RenameCommunityLevelProp', async request => {
  await (await owned(request, PACK, text(request, 'objectId'))).save({Name: nameIn(request)}, MASTER);
  return true;
});

Parse.Cloud.define('DeleteCommunityLevelProp', async request => {
  await (await owned(request, PACK, text(request, 'objectId'))).destroy(MASTER);
  return true;
});

Parse.Cloud.define('GetOwnedCommunityLevelProps', async request => {
  const packs = await findAll(PACK, {Owner: signedIn(request)}, 'Owner');
  return page(request, sortedBy(packs.filter(pack => mentions(request, pack.get('Name'))), pack => pack.createdAt), 'props');
});
