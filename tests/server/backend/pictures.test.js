// Tests pictures that our own painter makes from words.
const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const {createServer} = require('node:http');
const pictures = require('../../../server/backend/pictures');
const {Backend} = require('./backend');

let backend;
before(async () => backend = await Backend.start());
after(() => backend.stop());

const call = (as, name, parameters) => backend.result(as, name, parameters);
const record = async (className, id, as) => await backend.send('GET', `classes/${className}/${id}`, undefined, as);
async function waitFor(url) {
  let reply;
  do reply = await fetch(url); while (reply.status === 504);  // 504: the picture isn't ready yet
  return {status: reply.status, body: Buffer.from(await reply.arrayBuffer())};
}
const isKtx2 = body => body.subarray(0, 4).equals(Buffer.from([0xab, 0x4b, 0x54, 0x58]));

const order = {v: 4, userPrompt: 'a black truck with green flames', promptType: 'design', prefabName: 'livery_pickup_1', liveryObjectId: 'livery_pickup_1', uvMaskHash: '', requestId: 'a', disabledToggles: ['doors']};

test('a livery is ordered, painted, changed in one place, renamed and archived', async () => {
  const [anna, ben] = await Promise.all(['Anna', 'Ben'].map(name => backend.join(name)));
  assert.equal((await backend.call('AI_CreateLivery', order)).code, 209);
  // The same request twice, as when the first answer was lost.
  const [first, again] = await Promise.all([call(anna, 'AI_CreateLivery', order), call(anna, 'AI_CreateLivery', order)]);
  assert.equal(first.objectId, again.objectId);
  const made = await waitFor(first.ktx2WaitUrl);
  assert.ok(made.status === 200 && isKtx2(made.body), made.body.toString().slice(0, 200));
  const event = await record('ZOZizizaEvent', first.objectId, anna);
  assert.deepEqual([event.status, event.prefabName, event.userPrompt, event.disabledToggles], ['complete', 'livery_pickup_1', order.userPrompt, ['doors']]);
  const seen = await record('ZOZizizaEvent', first.objectId, ben);  // others can't read Anna's words
  assert.deepEqual([seen.resultFilePng.url, seen.userPrompt, seen.user], [event.resultFilePng.url, undefined, undefined]);
  for (const query of ['', '?where={"userPrompt":{"$regex":"\\\\Qblack\\\\E"}}', '?order=userPrompt'])
    assert.ok((await backend.send('GET', `classes/ZOZizizaEvent${query}`, undefined, query ? ben : undefined)).code, query);
  assert.ok(isKtx2((await waitFor((await call(ben, 'AI_EnsureLiveryGpu', {eventId: first.objectId, format: 'ktx2'})).gpuUrl)).body));

  const actions = [{type: 'edit', description: 'a red heart', editStrokes: [{points: [[0.2, 0.55]], radius: 0.05, type: 'draw'}]}];
  const edit = await call(anna, 'AI_EditLivery', {v: 4, sourceEventId: first.objectId, liveryFileUrl: 'https://stranger.example.org/a.png', actions});
  assert.equal((await waitFor(edit.ktx2WaitUrl)).status, 200);
  const {parentEvent, resultFilePng} = await record('ZOZizizaEvent', edit.objectId);
  assert.equal(parentEvent, first.objectId);
  const copy = await call(ben, 'AI_EditLivery', {v: 4, sourceEventId: first.objectId, actions});
  assert.equal((await record('ZOZizizaEvent', copy.objectId, ben)).userPrompt, '', 'what Anna wished for stays hers');

  // Each further change names the picture that it starts from: first the livery's own, then that of the last change.
  const next = [{type: 'edit', description: 'a blue star', editStrokes: [{points: [[0.7, 0.55]], radius: 0.05, type: 'draw'}]}];
  const [onFirst, onEdit] = await Promise.all([event.resultFilePng, resultFilePng].map(async ({url}) => {
    const {objectId, ktx2WaitUrl} = await call(anna, 'AI_EditLivery', {v: 4, sourceEventId: first.objectId, liveryFileUrl: url, actions: next});
    await waitFor(ktx2WaitUrl);
    return (await waitFor((await record('ZOZizizaEvent', objectId)).resultFilePng.url)).body;
  }));
  assert.ok(!onFirst.equals(onEdit));

  assert.equal((await backend.call('AI_RenameLivery', {eventId: first.objectId, truckName: 'Mine'}, ben)).code, 119);
  await call(anna, 'AI_RenameLivery', {eventId: first.objectId, truckName: 'Grimrot'});
  await call(anna, 'AI_ArchiveLivery', {eventId: first.objectId});
  const {truckName, archivedAt} = await record('ZOZizizaEvent', first.objectId);
  assert.ok(truckName === 'Grimrot' && archivedAt);
  await call(anna, 'AI_ArchiveLivery', {eventId: first.objectId, archived: false});
  assert.equal((await record('ZOZizizaEvent', first.objectId)).archivedAt, undefined, 'she has thought better of it');
});

test('a truck from another server brings its pictures, which get ids of this one', async () => {
  const [kim, lea] = await Promise.all(['Kim', 'Lea'].map(name => backend.join(name)));
  const {objectId: own, ktx2WaitUrl} = await call(kim, 'AI_CreateLivery', order), picture = (await waitFor(ktx2WaitUrl)).body.toString('base64');
  const truck = {ownId: 'kims', templateOID: 1005, zoZizizaEventId: 'fromThere', truckName: 'Grimrot', pictures: [own, 'fromThere', 'flagThere']};
  const elsewhere = async as => (await call(as, 'UploadUserLiveryTruck_v2', {userLiveryTruckId: '', ...truck, ownId: `${as} ${Math.random()}`.slice(-40)})).elsewhere;
  assert.deepEqual(await elsewhere(kim), {fromThere: '', flagThere: ''});

  const brought = {id: 'fromThere', kind: 'livery', picture, body: 'livery_pickup_1', truckName: 'Grimrot'};
  assert.equal((await backend.call('AI_BringPicture', {...brought, picture: 'AAAA'})).code, 209);
  const [{objectId}, again] = await Promise.all([call(kim, 'AI_BringPicture', brought), call(kim, 'AI_BringPicture', brought)]);
  const {objectId: flag} = await call(kim, 'AI_BringPicture', {id: 'flagThere', kind: 'flag', picture});
  assert.equal(again.objectId, objectId);
  assert.deepEqual([await elsewhere(kim), await elsewhere(lea)], [{fromThere: objectId, flagThere: flag}, {fromThere: '', flagThere: ''}]);

  const {gpuUrl} = await call(lea, 'AI_EnsureLiveryGpu', {eventId: objectId, format: 'ktx2'});
  assert.ok(isKtx2((await waitFor(gpuUrl)).body), 'others see it');
  const actions = [{type: 'edit', description: 'a red heart', editStrokes: [{points: [[0.2, 0.55]], radius: 0.05, type: 'draw'}]}];
  assert.equal((await waitFor((await call(kim, 'AI_EditLivery', {v: 4, sourceEventId: objectId, actions})).ktx2WaitUrl)).status, 200, 'and she can change it');

  for (const wrong of [{picture: Buffer.from('<html>').toString('base64')}, {kind: 'logo'}, {body: 'livery_of_nobody'}, {picture: ''}])
    assert.ok((await backend.call('AI_BringPicture', {...brought, id: 'other', ...wrong}, kim)).code, JSON.stringify(wrong).slice(0, 80));
});

test('a texture that this server has lost comes back under its old id, but only in the levels of whoever brings it', async () => {
  const [mia, eve] = await Promise.all(['Mia', 'Eve'].map(name => backend.join(name)));
  const made = await call(mia, 'AI_CreateTexture', {prompt: 'rust', tag: 'block', requestId: 'r'}), picture = (await waitFor(made.resultFile.url)).body.toString('base64');
  assert.deepEqual(await call(mia, 'AI_LackingTextures', {ids: [made.objectId, 'lost', 'lost']}), {lacking: ['lost']});
  for (let i = 0; i < 2; i++) await call(mia, 'AI_BringTexture', {id: 'lost', picture});
  assert.deepEqual(await call(mia, 'AI_LackingTextures', {ids: ['lost']}), {lacking: []});
  const found = async (as, more) => (await call(as, 'AI_GetTexture', {id: 'lost', ...more}))?.resultFile.url;
  const maker = backend.sql(`SELECT "objectId" FROM "_User" WHERE username = 'Mia'`).trim();
  assert.ok(await found(mia) && await found(eve, {maker}) === await found(mia));
  assert.deepEqual([await found(eve), await found(mia, {maker: 'somebody'})], [undefined, undefined]);
});

test('what cannot be painted is refused with its reason', async () => {
  const cleo = await backend.join('Cleo');
  const {ktx2WaitUrl} = await call(cleo, 'AI_CreateLivery', {...order, prefabName: 'livery_of_nobody'});
  const {status, body} = await waitFor(ktx2WaitUrl);
  assert.equal(status, 422);
  assert.ok(body.length > 0 && !body.includes('terminate'), body.toString());
  assert.equal((await waitFor(`${backend.url.replace('/parse', '')}/pictures/guess`)).status, 404);
});

test('flags tell where their sides lie, and textures come with an icon', async () => {
  const dora = await backend.join('Dora');
  const flag = {v: 3, targetKey: 'flag', promptTemplate: 'flag_generate', userPrompt: 'a gold lion', maskKey: 'none', outputWidth: 512, outputHeight: 512, selectedPills: {COLOR: 'red'}};
  const {success, eventId, ktx2WaitUrl} = await call(dora, 'AI_Generate', flag);
  assert.ok(success && isKtx2((await waitFor(ktx2WaitUrl)).body));
  const {transparentDebug, selectedPills, status} = await record('AIGenericEvent', eventId, dora);
  assert.deepEqual([transparentDebug.sizes[512].alpha.regionsAtThreshold.front.uvRect.y, selectedPills.COLOR, status], [0.5, 'red', 'complete']);

  const texture = await call(dora, 'AI_CreateTexture', {prompt: 'cobble stones', tag: 'texture', width: 256, height: 256});
  assert.ok(texture.resultFile.url.startsWith(backend.url));
  assert.ok(texture.iconFile.url.startsWith(backend.url));
  assert.ok((await backend.send('PUT', `classes/AITextureEvent/${texture.objectId}`, {tag: 'mine'}, dora)).code);
});

test('sounds for replays are made from words, and what is unknown says what is known', async () => {
  const eli = await backend.join('Eli'), asked = prompt => ({kind: 'sfx', prompt, lang: 'en', requestId: prompt});
  const {eventId, waitUrl} = await call(eli, 'ReplayAI_Generate_v1', asked('a big truck horn'));
  assert.equal((await waitFor(waitUrl)).status, 200);
  const {assets} = await call(eli, 'ReplayAI_Resolve_v1', {ids: [eventId]});
  const sound = Buffer.from(await (await fetch(assets[eventId].url)).arrayBuffer());
  assert.ok(assets[eventId].duration > 1 && sound.subarray(0, 4).equals(Buffer.from('RIFF')));
  assert.match((await backend.call('ReplayAI_Generate_v1', asked('the smell of lemons'), eli)).error, /horn/);
});

test('who had his paint taken down is told once, and only administrators look through it all', async () => {
  const [fay, guy] = await Promise.all(['Fay', 'Guy'].map(name => backend.join(name)));
  const {objectId, ktx2WaitUrl} = await call(fay, 'AI_CreateLivery', {...order, truckName: 'Copycat'});
  await waitFor(ktx2WaitUrl);
  await call(fay, 'UploadUserLiveryTruck_v2', {userLiveryTruckId: '', templateOID: 1005, zoZizizaEventId: objectId, truckName: 'Copycat'});
  await backend.send('PUT', `classes/ZOZizizaEvent/${objectId}`, {moderationStatus: 'deleted', moderationReason: 'A stolen cat'}, 'master');
  assert.equal((await backend.call('AI_EnsureLiveryGpu', {eventId: objectId, format: 'ktx2'}, guy)).code, 119);
  assert.equal((await backend.call('AI_EditLivery', {v: 4, sourceEventId: objectId, actions: [{type: 'edit', description: 'a red heart'}]}, fay)).code, 119);
  // The same query as that of the game's list.
  const shown = encodeURIComponent(JSON.stringify({prefabName: order.prefabName, moderationStatus: {$ne: 'deleted'}}));
  const {results} = await backend.send('GET', `classes/ZOZizizaEvent?where=${shown}`, undefined, guy);
  assert.ok(results.length > 0 && results.every(one => one.objectId !== objectId));
  const {items} = await call(fay, 'AI_GetUnacknowledgedModerations');
  assert.deepEqual(items.map(one => [one.eventId, one.truckName, one.moderationReason]), [[objectId, 'Copycat', 'A stolen cat']]);
  assert.equal((await call(fay, 'RestoreLiveryTrucks_v2', {afterObjectId: ''})).rows[0].moderationStatus, 'deleted');
  await call(fay, 'AI_AcknowledgeModeration', {noticeId: items[0].noticeId});
  assert.equal((await call(fay, 'AI_GetUnacknowledgedModerations')).items.length, 0);

  assert.equal((await backend.call('AI_ModerationSearch', {status: 'all', limit: 50}, guy)).code, 119);
  await backend.send('PUT', `users/${(await backend.send('GET', 'users/me', undefined, guy)).objectId}`, {isAdmin: true}, 'master');
  assert.deepEqual((await call(guy, 'AI_ModerationSearch', {status: 'deleted', limit: 50, query: 'copy'})).items.map(one => one.username), ['Fay']);
  assert.equal((await call(guy, 'AdminBrowseUsedLiveries', {limit: 50, excludeEdits: true})).items[0].eventId, objectId);
});

test('one who draws without end holds up himself alone', async () => {
  const [hans, ida] = await Promise.all(['Hans', 'Ida'].map(name => backend.join(name)));
  const {objectId, ktx2WaitUrl} = await call(hans, 'AI_CreateLivery', order);
  await waitFor(ktx2WaitUrl);
  const editStrokes = Array.from({length: 100}, (_, i) => ({radius: 0.2, type: 'draw', points: Array.from({length: 190}, (_, k) => [(i + k) % 2, k % 2])}));
  const changes = await Promise.all([1, 2, 3].map(i => call(hans, 'AI_EditLivery', {v: 4, sourceEventId: objectId, actions: [{type: 'edit', description: `a red heart ${i}`, editStrokes}]})));
  const others = await call(ida, 'AI_CreateLivery', {...order, requestId: 'b'});
  assert.equal((await waitFor(others.ktx2WaitUrl)).status, 200);
  for (const {ktx2WaitUrl} of changes) assert.match((await waitFor(ktx2WaitUrl)).body.toString(), /too much/);
});

test('a picture model is asked in the common way, and the painter lays its picture on the truck', async () => {
  const job = {kind: 'livery', body: 'livery_pickup_1', prompt: 'flames', type: 'design', style: 'chrome', name: '', seed: 1, strokes: []};
  const ours = await pictures.make(job, undefined, picture => picture);
  const asked = [];
  const model = createServer(async (request, response) => {
    asked.push([request.headers.authorization, JSON.parse(Buffer.concat(await request.toArray()))]);
    if (asked.length > 1) return response.writeHead(400).end();
    response.end(JSON.stringify({data: [{b64_json: ours.png.toString('base64')}]}));
  });
  await new Promise(ready => model.listen(0, '127.0.0.1', ready));
  process.env.GRAVELMAW_PICTURE_MODEL = `http://127.0.0.1:${model.address().port} secret big`;
  try {
    const theirs = await pictures.make(job, undefined, picture => picture);
    assert.ok(isKtx2(theirs.ktx2) && !theirs.png.equals(ours.png));
    await assert.rejects(pictures.make(job, undefined, picture => picture), /refused/);
    const [key, {model: name, prompt}] = asked[0];
    assert.deepEqual([key, name, prompt], ['Bearer secret', 'big', 'flames chrome']);

    // A person with many accounts can only use up the share of their own address.
    const from = address => pictures.make(job, undefined, picture => picture, address);
    for (let i = 0; i < 400; i++) await assert.rejects(from('192.0.2.1'), /refused/);
    assert.ok((await from('192.0.2.1')).png.equals(ours.png), 'our painter made it');
    await assert.rejects(from('192.0.2.2'), /refused/);
  } finally {
    delete process.env.GRAVELMAW_PICTURE_MODEL;
    model.close();
  }
});
