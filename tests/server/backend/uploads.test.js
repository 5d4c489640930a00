// A machine asks what the server has of its player's uploads, and sends the rest again.
const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

let backend;
before(async () => backend = await Backend.start());
after(() => backend.stop());

test('a player hears of their own uploads and of packs that they have deleted', async () => {
  const anna = await backend.join('Anna'), call = (name, parameters = {}) => backend.result(anna, name, parameters);
  const {objectId} = await call('SaveCommunityGameMode', {ownId: 'tag', edition: 'first', kind: 'mode', name: 'Tag', source: 'class Tag {}', isPublished: true});
  const {objectId: pack} = await call('SaveCommunityLevelProp', {name: 'Ramps', dataBytes: bytes(9), cameraFOV: 50});
  await call('DeleteCommunityLevelProp', {objectId: pack});
  assert.deepEqual(await call('ListUploads'), {
    SaveLevelGroup: [], SaveCommunityGameMode: [{id: objectId, ownId: 'tag', state: 'first', isPublished: true}], SaveCommunityLevelProp: [], deleted: [pack],
  });
});

test('two machines that customise a truck hear of each other', async () => {
  const ben = await backend.join('Ben'), send = parameters => backend.result(ben, 'UploadUserLiveryTruck_v2', {ownId: 'truck', templateOID: 1005, ...parameters});
  const {objectId: userLiveryTruckId} = await send({isWholeLook: true, truckName: 'Mud', rewardBlobBase64: 'b2xk'});
  const before = require('node:crypto').createHash('sha256').update('old').digest('hex');
  assert.equal((await send({userLiveryTruckId, isWholeLook: false, rewardBlobBase64: 'cmltcw==', rewardBefore: before})).otherReward, undefined);
  assert.equal((await send({userLiveryTruckId, isWholeLook: false, rewardBlobBase64: 'dHlyZXM=', rewardBefore: before})).otherReward, 'cmltcw==');
});
