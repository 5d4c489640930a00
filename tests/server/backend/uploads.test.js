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

test('an upload only takes the place of what it has gone on from', async () => {
  const carl = await backend.join('Carl'), list = async () => (await backend.result(carl, 'ListUploads', {})).SaveCommunityGameMode.map(one => one.state).sort();
  const send = parameters => backend.result(carl, 'SaveCommunityGameMode', {ownId: 'tag', kind: 'mode', name: 'Tag', ...parameters});
  const {objectId} = await send({edition: 'first', basedOn: '', source: 'first'});
  assert.deepEqual(await send({edition: 'first', basedOn: '', source: 'first'}), {objectId, version: 1}, 'its answer was lost');
  assert.equal((await send({objectId, edition: 'second', basedOn: 'first', source: 'second'})).version, 2);
  assert.deepEqual(await send({edition: 'other', basedOn: '', source: 'other'}), {objectId, changedSince: true}, 'from an older copy of the level');
  assert.deepEqual(await send({objectId, edition: 'other', basedOn: 'first', source: 'other'}), {objectId, changedSince: true});
  assert.equal((await send({objectId, edition: 'third', basedOn: 'lost', past: 'first second', source: 'third'})).version, 3, 'the server has lost one');
  assert.deepEqual(await list(), ['third']);

  await send({edition: 'older game', source: 'other'});
  assert.deepEqual(await list(), ['older game', 'third'], 'it can\'t ask its player');
});

test('a pack that was renamed back to its first name stays so', async () => {
  const dora = await backend.join('Dora'), call = (name, parameters = {}) => backend.result(dora, name, parameters);
  const {objectId} = await call('SaveCommunityLevelProp', {ownId: 'ramps', edition: 'one', name: 'Ramps', dataBytes: bytes(9)});
  assert.equal(await call('RenameCommunityLevelProp', {objectId, edition: 'two', name: 'Hills'}), 'two');
  assert.equal(await call('RenameCommunityLevelProp', {objectId, name: 'Ramps'}), 'Ramps', 'by an older game');
  await call('RenameCommunityLevelProp', {objectId, edition: 'three', name: 'Ramps'});
  assert.equal((await call('ListUploads')).SaveCommunityLevelProp[0].state, 'three');
});

test('two machines that customise a truck hear of each other', async () => {
  const ben = await backend.join('Ben'), send = parameters => backend.result(ben, 'UploadUserLiveryTruck_v2', {ownId: 'truck', templateOID: 1005, ...parameters});
  const {objectId: userLiveryTruckId} = await send({isWholeLook: true, truckName: 'Mud', rewardBlobBase64: 'b2xk'});
  const before = require('node:crypto').createHash('sha256').update('old').digest('hex');
  assert.equal((await send({userLiveryTruckId, isWholeLook: false, rewardBlobBase64: 'cmltcw==', rewardBefore: before})).otherReward, undefined);
  assert.equal((await send({userLiveryTruckId, isWholeLook: false, rewardBlobBase64: 'dHlyZXM=', rewardBefore: before})).otherReward, 'cmltcw==');
});
