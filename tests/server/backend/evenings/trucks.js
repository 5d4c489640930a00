const {text} = require('../evening');

// What players have painted, and the trucks that wear it.
module.exports = async ({evening, anna, ben, nobody, operator}) => {
  const order = {
    userPrompt: 'flames <name-placement>roof</name-placement>', promptType: 'design', prefabName: 'livery_pickup_1', liveryObjectId: 'livery_pickup_1', truckName: 'Grimrot', disabledToggles: ['doors'],
    temperatureOverride: 0.5, referenceImage: Buffer.from('an example').toString('base64'), requestId: 'a',
  };
  const {objectId: flames} = await anna.only('AI_CreateLivery', order), record = `classes/ZOZizizaEvent/${flames}`;
  evening.names.set(flames, 'Flames');
  anna.watches(record), ben.watches(record);
  const edit = (sourceEventId, description, liveryFileUrl = '') => anna('AI_EditLivery', {
    sourceEventId, liveryFileUrl, requestId: description, actions: [{type: 'edit', description, editStrokes: [{points: [[0.2, 0.5]], radius: 0.05, type: 'draw'}], panelSeeds: [[0.1, 0.2]]}],
  });
  const {objectId: heart} = await edit(flames, 'a heart'), pictureOf = async id => (await evening.ask(anna, `classes/ZOZizizaEvent/${id}`)).resultFilePng.url;
  const changes = [await edit(flames, 'a star', await pictureOf(heart)), await edit(flames, 'a moon', await pictureOf(flames))];
  for (const {objectId} of changes) await anna(`classes/ZOZizizaEvent/${objectId}`);
  await anna(`classes/ZOZizizaEvent?order=createdAt&where={"user":{"__type":"Pointer","className":"_User","objectId":"${anna.id}"}}`);
  for (const format of ['ktx2', 'thumb']) await nobody('AI_EnsureLiveryGpu', {eventId: flames, format});
  await anna.only('AI_RenameLivery', {eventId: flames, truckName: 'Embers'});
  await anna.only('AI_AttachLiveryIcon', {eventObjectId: flames, iconFile: await anna.upload('icon'), truckSnapshotHash: 'seen'});
  await anna.only('AI_ArchiveLivery', {eventId: flames}), await anna.only('AI_ArchiveLivery', {eventId: flames, archived: false});

  // ---- Trucks
  anna.watches('RestoreLiveryTrucks_v2');
  const truck = {ownId: 'first', templateOID: 7, truckName: 'Embers', zoZizizaEventId: flames, isWholeLook: true, rewardBlobBase64: 'AAAA', state: text('dented'), pictures: [flames, 'elsewhere']};
  const {objectId: userLiveryTruckId} = await anna('UploadUserLiveryTruck_v2', truck), send = more => anna('UploadUserLiveryTruck_v2', {userLiveryTruckId, templateOID: 7, ...more});
  await send({isWholeLook: true, zoZizizaEventId: heart, truckName: 'Heart'}), await send({isWholeLook: false, state: text('mended')}), await send({isWholeLook: false, rewardBlobBase64: 'BBBB'});
  await anna.only('LoadLiveryTruckState', {objectId: userLiveryTruckId}), await send({isWholeLook: true, zoZizizaEventId: flames, truckName: 'Embers'});

  // ---- Flags, logos, posters and tyres
  const flag = {targetKey: 'flag', userPrompt: 'a lion', maskKey: 'none', outputWidth: 512, outputHeight: 256};
  const {eventId} = await anna('AI_Generate', {...flag, requestId: 'b', selectedPills: {SHAPE: 'pennant', STYLE: 'flames', COLOR: {custom: 'turquoise'}}, context: {truckName: 'Embers'}});
  await anna('AI_Generate', {...flag, requestId: 'c', userPrompt: 'a crown', previousEventId: eventId, editStrokes: [{points: [[0.5, 0.5]], radius: 0.1, type: 'draw'}]});
  await anna('AI_Generate', {...flag, requestId: 'd', targetKey: 'poster', context: {posterReferenceFile: await anna.upload('my truck')}, selectedPills: {TRUCK_NAME_POSITION: 'top_horizontal'}});
  await anna('AI_Generate', {...flag, requestId: 'e', targetKey: 'hat'});
  for (const format of ['ktx2', 'thumb']) await ben('AI_EnsureGenericGpu', {eventId, format});
  await anna(`classes/AIGenericEvent/${eventId}`), await ben(`classes/AIGenericEvent/${eventId}`);
  await nobody('AI_GetPills', {targetKey: 'logo'});

  // ---- Textures, stickers and sounds, and pictures from another server
  for (const tag of ['texture', 'sign']) await anna('AI_CreateTexture', {prompt: 'cobble stones', tag, width: 256, height: 128, requestId: tag});
  const {eventId: sticker} = await anna('ReplayAI_Generate_v1', {kind: 'sticker', prompt: 'a skull', requestId: 'f'});
  await ben('ReplayAI_Resolve_v1', {ids: [sticker]});
  const {objectId: brought} = await anna('AI_BringPicture', {id: 'there', kind: 'livery', picture: text('old paint'), body: 'livery_pickup_1', truckName: 'Old'});
  await anna('AI_BringPicture', {id: 'there', kind: 'livery', picture: text('old paint'), body: 'livery_pickup_1', truckName: 'Old'}), await ben(`classes/ZOZizizaEvent/${brought}`);
  await anna('AI_BringTexture', {id: 'wood', picture: text('old wood')}), await anna('AI_LackingTextures', {ids: ['wood', 'steel']});
  for (const who of [anna, ben]) await who('AI_GetTexture', {id: 'wood'});
  await ben('AI_GetTexture', {id: 'wood', maker: anna.id});

  // ---- The operator takes paint down
  const ofCarl = await evening.join('Carl', true);
  await ofCarl.only('AdminBrowseUsedLiveries', {limit: 9}), await ofCarl.only('AdminGetLiveryReward', {userLiveryTruckId}), await ofCarl.only('AI_ModerationSearch', {status: 'all', query: 'ember', limit: 9});
  anna.watches('AI_GetUnacknowledgedModerations');
  await evening.backend.send('PUT', record, {moderationStatus: 'deleted', moderationReason: 'A stolen cat'}, 'master');
  await ben('AI_EnsureLiveryGpu', {eventId: flames, format: 'ktx2'}), await ben('AI_AcknowledgeModeration', {eventId: flames}), await anna('AI_AcknowledgeModeration', {eventId: flames});
};
