// Pictures from words: paint for trucks, flags, logos, posters, tyres and textures. ../pictures.js has them made. The game
// recognises refusals by their codes, such as [COOLDOWN].
const {createHash, randomBytes} = require('node:crypto');
const {MASTER, wrong, isOwner, refuse} = require('./checks');
const {define, anybody, account, ownerOf, perMinute} = require('./rights');
const {Text, Id, Words, OneOf, Decimal, Count, Flag, Bytes, Upload, Maybe, List, Table, Either} = require('./forms');
const {findAll, findOne, inTurn, inTurnOf} = require('./records');
const {Tries} = require('./tries');
const {need: needShare} = require('../ledger');
const {takeShare} = require('../shares');
const {PLAYERS, addressOf} = require('../senders');
const {soundFrom, knownSounds} = require('../assets/described');
const {waveOf} = require('../assets/waves');
const files = require('../files');
const {Shared} = require('../shared');
const {sql} = require('../sql');
const {hourly} = require('../turns');
const pictures = require('../pictures');
const offers = require('./picture_offers');

const MOST_AT_ONCE = 3, MOST_A_DAY = 300, LARGEST_EXAMPLE = 2 << 20, REPEATS_FOR = 30 * 1000, LONGEST_WAIT = 3600 * 1000;
// Bytes by which a picture counts towards a player's uploads. Paint really takes five million, but players may have 300
// pictures a day.
const LARGE = 3 << 20, SMALL = 1 << 20;
const OFFLINE = '[OFFLINE] This server makes no pictures.';

// ---- One order

const running = new Shared('orders of pictures', 30 * 1000);  // {player, address} by order
const today = new Tries('pictures', MOST_A_DAY, 24 * 3600 * 1000);
const enter = (request, size = LARGE) => inTurnOf('pictures', request, async () => {
  const {user} = request;
  await needShare('others', size);
  if (today.isOver(user.id) || !takeShare('uploads', {account: user.id, address: addressOf(request)}, size)) refuse('[COOLDOWN] Those were all pictures for today.');
  const payer = payerOf(request), all = (await running.entries()).map(([, order]) => order), countOf = key => all.filter(order => order[key] === payer[key]).length;
  if (countOf('player') >= MOST_AT_ONCE || countOf('address') >= MOST_AT_ONCE * PLAYERS) refuse('[COOLDOWN] Wait until your last pictures are done.');
  today.add(user.id);
  return running.hold(randomBytes(8).toString('hex'), payer);
});

// A request that is repeated gets the same answer as the first time.
const answers = new Shared('answers', REPEATS_FOR);
function once(request, work) {
  const key = createHash('sha256').update(`${request.user.id} ${request.functionName} ${JSON.stringify(request.params)}`).digest('hex');
  return inTurn(`answer ${key}`, async () => {
    const known = await answers.get(key);
    if (known) return known;
    const answer = Parse._encode(await work());
    await answers.set(key, answer);
    return answer;
  });
}

const exampleOf = request => {
  const bytes = Buffer.from(request.params.referenceImage, 'base64');
  return bytes.length ? bytes : undefined;
};

const payerOf = request => ({player: request.user.id, address: addressOf(request)});

// The brush strokes that mark where a picture is to be changed. Strokes and points beyond what the painter needs are left
// out.
const POINT = List(2, Decimal), STROKES = List(5000, {points: List(50_000, POINT), radius: Decimal, type: Words(20), brush: Words(20)});
const strokesOf = strokes => strokes.slice(0, 500).map(one => ({...one, points: one.points.slice(0, 2000).map(([x = 0, y = 0]) => [x, y])}));

async function save(record, {png, ktx2, thumb, unknown}, names) {
  const [image, gpu, small] = await Promise.all([files.save('picture.png', png), files.save('picture.ktx2', ktx2), files.save('thumb.jpg', thumb)]);
  await record.save({[names.image]: image, [names.gpu]: gpu, [names.thumb]: small, unknownWords: unknown, status: 'complete'}, MASTER);
  return gpu;
}

// The record is stored at once, so that the game can refer to it. It is complete before the picture's address answers.
async function order(request, record, job, example, names) {
  if (pictures.isOffline()) refuse(OFFLINE);
  const {user} = request, leave = await enter(request, job.kind === 'livery' ? LARGE : SMALL);
  try {
    await record.save({user, status: 'running'}, MASTER);
  } catch (error) {
    leave();
    throw error;
  }
  const {done, ...answer} = await pictures.order(job, example, result => save(record, result, names), payerOf(request));
  done.then(({status}) => {
    leave();
    if (status !== 200) return record.save({status: 'failed'}, MASTER);
  }).catch(() => {});
  return answer;
}

// Orders are lost when their process ends. Records that are still unfinished after the longest wait get the status "failed".
hourly('Pictures stay unfinished', async () => {
  for (const name of ['ZOZizizaEvent', 'AIGenericEvent']) await sql(`UPDATE "${name}" SET status = 'failed' WHERE status = 'running' AND "updatedAt" < $1`, [new Date(Date.now() - LONGEST_WAIT)]);
});

// ---- Liveries

const LIVERY = {image: 'resultFilePng', gpu: 'resultFileKtx2', thumb: 'resultFileThumb'};
const creativityOf = ({params: {temperatureOverride: wanted = 1}}) => Math.min(Math.max(wanted, 0), 2);
const withoutOf = ({params: {disabledToggles: off}}) => off.slice(0, 8);
const seedOf = request => [...request.params.requestId].reduce((sum, c) => (sum * 31 + c.charCodeAt(0)) % 1000003, 7);

async function eventOf(id, className = 'ZOZizizaEvent') {
  return await findOne(className, {objectId: id}) ?? wrong('There is no such picture.');
}
const standing = event => event.get('moderationStatus') === 'deleted' ? refuse('This picture was taken down.') : event;

const PAINT = {
  requestId: Words(100), truckName: Words(60), disabledToggles: List(20, Words(30)), temperatureOverride: Maybe(Decimal),
  referenceImage: Words(LARGEST_EXAMPLE), referenceIsUvComposite: Flag,
};

define('AI_CreateLivery', account, perMinute(30), {...PAINT, userPrompt: Words(2000), promptType: Words(20), prefabName: Text(60), liveryObjectId: Words(60), placementKey: Words(60)}, request => once(request, async () => {
  const {userPrompt, promptType, prefabName, truckName, liveryObjectId, placementKey, referenceIsUvComposite: laidOut} = request.params;
  const [said, own] = userPrompt.match(/<name-placement>(.*?)<\/name-placement>/s) ?? ['', ''], without = withoutOf(request);
  const event = new Parse.Object('ZOZizizaEvent', {userPrompt, promptType, prefabName, truckName, liveryObjectId, disabledToggles: without});
  const job = {
    kind: 'livery', body: prefabName, prompt: userPrompt.replace(said, ' '), type: promptType, name: truckName, place: own || placementKey, without,
    seed: seedOf(request), creativity: creativityOf(request), laidOut,
  };
  const {ktx2WaitUrl, estimatedSeconds} = await order(request, event, job, exampleOf(request), LIVERY);
  return {objectId: event.id, ktx2WaitUrl, estimatedSeconds};
}));

// The game may change a livery that was already changed. Then it names the picture of that earlier change.
async function pictureToEdit(source, address) {
  const name = address && (await files.byAddress(address))?.name(), pictureOf = event => event.get('resultFilePng');
  const edits = name && name !== pictureOf(source)?.name() ? await findAll('ZOZizizaEvent', {parentEvent: source.id, status: 'complete'}) : [];
  return pictureOf(standing(edits.find(edit => pictureOf(edit)?.name() === name) ?? source));
}

const CHANGE = {type: Words(20), description: Words(2000), promptType: Words(20), editStrokes: STROKES, panelSeeds: List(5000, POINT)};

define('AI_EditLivery', account, perMinute(30), {...PAINT, sourceEventId: Id, liveryFileUrl: Words(2000), actions: List(10, CHANGE)}, request => once(request, async () => {
  const {sourceEventId, liveryFileUrl, truckName, actions: [action], referenceIsUvComposite: laidOut} = request.params;
  const source = standing(await eventOf(sourceEventId)), picture = await pictureToEdit(source, liveryFileUrl);
  if (!action) wrong('There is nothing to change.');
  if (!picture) wrong('This livery has no picture.');
  const {type, description, promptType, editStrokes, panelSeeds} = action, known = key => source.get(key) ?? '';
  const event = new Parse.Object('ZOZizizaEvent', {
    userPrompt: isOwner(request, source) ? known('userPrompt') : '', promptType: known('promptType'), prefabName: known('prefabName'), liveryObjectId: known('liveryObjectId'),
    truckName: truckName || known('truckName'), parentEvent: source.id, editPrompt: description, disabledToggles: withoutOf(request),
  });
  const panels = panelSeeds.slice(0, 50).map(seed => ({points: [seed], radius: 0, type: 'panel', brush: ''}));
  const job = {
    kind: 'livery', body: known('prefabName'), from: files.pathOf(picture), prompt: description, type: promptType, style: event.get('userPrompt'),
    action: type, strokes: strokesOf([...editStrokes, ...panels]), seed: source.id.charCodeAt(0) + description.length,
    laidOut, creativity: creativityOf(request), without: withoutOf(request),
  };
  const {ktx2WaitUrl, estimatedSeconds} = await order(request, event, job, exampleOf(request), LIVERY);
  return {objectId: event.id, ktx2WaitUrl, estimatedSeconds};
}));

define('AI_RenameLivery', ownerOf('ZOZizizaEvent', 'eventId'), perMinute(60), {eventId: Id, truckName: Words(60)}, async (request, event) => { await event.save({truckName: request.params.truckName}, MASTER); });
define('AI_ArchiveLivery', ownerOf('ZOZizizaEvent', 'eventId'), perMinute(60), {eventId: Id, archived: Maybe(Flag)}, async (request, event) => {
  if (request.params.archived === false) event.unset('archivedAt');
  else event.set('archivedAt', new Date());
  await event.save(null, MASTER);
});

define('AI_AttachLiveryIcon', ownerOf('ZOZizizaEvent', 'eventObjectId'), perMinute(60), {eventObjectId: Id, iconFile: Upload, iconFileAdmin: Maybe(Upload), truckSnapshotHash: Words(200)}, async (request, event) => {
  const iconFile = await files.given(request.params.iconFile) ?? wrong('The icon must be uploaded first.');
  const iconFileAdmin = await files.given(request.params.iconFileAdmin);
  await event.save({iconFile, truckSnapshotHash: request.params.truckSnapshotHash, ...(iconFileAdmin && {iconFileAdmin})}, MASTER);
});

const ensure = (name, className, names) => define(name, anybody, perMinute(300), {eventId: Id, format: Text(10)}, async ({params: {eventId, format}}) => {
  const event = standing(await eventOf(eventId, className));
  return {gpuUrl: event.get(format === 'thumb' ? names.thumb : names.gpu)?.url() ?? null};
});

// ---- Flags, logos, posters, tyres

const GENERIC = {image: 'resultImage', gpu: 'resultImageKtx2', thumb: 'resultImageThumb'};
const KINDS = ['flag', 'logo', 'poster', 'tyres'];
// Where a flag's front and back lie in its picture. The game uses the rectangles of the largest size; z and w are width and
// height.
const side = y => ({uvRect: {x: 0, y, z: 1, w: 0.5}});
const flagSides = width => ({sizes: {[width]: {alpha: {regionsAtThreshold: {front: side(0.5), back: side(0)}}}}});

const PICTURE = {
  requestId: Words(100), targetKey: Text(20), userPrompt: Words(2000), maskKey: Words(60), selectedPills: Table(20, Either(Words(60), {custom: Words(200)})), outputWidth: Count(64, 2048), outputHeight: Count(64, 2048),
  previousEventId: Words(40), editStrokes: STROKES,
  context: Maybe({truckName: Maybe(Words(60)), logoText: Maybe(Words(60)), posterReferenceFile: Maybe(Upload), referenceImageUrl: Maybe(Text(500))}),
};

define('AI_Generate', account, perMinute(30), PICTURE, request => once(request, async () => {
  const {targetKey: kind, userPrompt, maskKey, previousEventId, editStrokes, outputWidth: width, outputHeight: height, context = {}, selectedPills} = request.params;
  const fail = message => ({success: false, message});
  if (!KINDS.includes(kind)) return fail('This server makes no such pictures.');
  if (pictures.isOffline()) return fail('This server makes no pictures.');
  const previous = previousEventId && standing(await eventOf(previousEventId, 'AIGenericEvent')), name = context.truckName ?? context.logoText ?? '';
  const event = new Parse.Object('AIGenericEvent', {
    targetKey: kind, userPrompt, maskKey, truckName: name, selectedPills: offers.plain(selectedPills),
    ...(kind === 'flag' && {transparentDebug: flagSides(width)}),
  });
  const example = await files.given(context.posterReferenceFile) ?? (context.referenceImageUrl && await files.byAddress(context.referenceImageUrl));
  const job = {
    kind, prompt: userPrompt, type: String(selectedPills.promptType ?? ''), name, style: offers.words(kind, selectedPills),
    width, height, seed: Math.floor(Math.random() * 1e6), ...(kind === 'flag' && offers.outline(selectedPills)),
    ...(previous && {from: files.pathOf(previous.get('resultImage')), strokes: strokesOf(editStrokes)}), ...(example && {reference: files.pathOf(example)}),
  };
  try {
    const {ktx2WaitUrl, estimatedSeconds} = await order(request, event, job, undefined, GENERIC);
    return {success: true, eventId: event.id, ktx2WaitUrl, estimatedSeconds};
  } catch (error) {
    return fail(error.message.replace(/^\[\w+\] /, ''));
  }
}));

ensure('AI_EnsureLiveryGpu', 'ZOZizizaEvent', LIVERY);
ensure('AI_EnsureGenericGpu', 'AIGenericEvent', GENERIC);

// ---- Pictures from another server, or that this one has lost: players bring what their trucks wear and what hangs on their walls

// The picture gets a new id. Everybody can see the old one, so a stranger could have sent another picture under it. Our
// painter reads the file and packs it anew, and nothing else of the file is stored.
const WORN = {
  livery: {className: 'ZOZizizaEvent', names: LIVERY, size: LARGE, fields: ({body, truckName}) => ({promptType: 'design', prefabName: body, liveryObjectId: body, truckName})},
  flag: {className: 'AIGenericEvent', names: GENERIC, size: SMALL, fields: () => ({targetKey: 'flag', transparentDebug: flagSides(1024)})},
  tyres: {className: 'AIGenericEvent', names: GENERIC, size: SMALL, fields: () => ({targetKey: 'tyres'})},
  poster: {className: 'AIGenericEvent', names: GENERIC, size: SMALL, fields: () => ({targetKey: 'poster'})},
};
const LARGEST_WORN = 4 << 20;

async function bring(request, size, job, keep) {
  if (pictures.isOffline()) refuse(OFFLINE);
  const leave = await enter(request, size);
  await pictures.makeNow({...job, finished: true}, request.params.picture, keep, payerOf(request))
    .catch(error => { throw error instanceof Parse.Error ? error : new Parse.Error(Parse.Error.OPERATION_FORBIDDEN, error.message); })  // what the painter says of it
    .finally(leave);
}

define('AI_BringPicture', account, perMinute(60), {id: Id, kind: OneOf(Object.keys(WORN)), picture: Bytes(LARGEST_WORN), body: Words(60), truckName: Words(60)}, (request, user) => inTurn(`picture ${user.id} ${request.params.id}`, async () => {
  const {id: broughtAs, kind, body} = request.params, {className, names, size, fields} = WORN[kind];
  const known = await findOne(className, {user, broughtAs, status: 'complete'});
  if (known) return {objectId: known.id};
  const event = new Parse.Object(className, {user, broughtAs, ...fields(request.params)});
  await bring(request, size, {kind, body}, result => save(event, result, names));
  return {objectId: event.id};
}));

// Levels name their textures by ids, and are not written anew for another server. So a brought texture is found by its old id, but
// only in the levels of whoever has brought it.
const brought = (id, user) => user && findOne('AITextureEvent', {broughtAs: id, user});
define('AI_GetTexture', anybody, perMinute(300), {id: Id, maker: Words(40)}, async ({user, params: {id, maker}}) =>
  await brought(id, maker ? Parse.User.createWithoutData(maker) : user) ?? null);
const isThere = async (id, user) => Boolean(await findOne('AITextureEvent', {objectId: id}) ?? await brought(id, user));
define('AI_LackingTextures', account, perMinute(60), {ids: List(200, Id)}, async ({user, params: {ids}}) => {
  const lacking = [];
  for (const id of new Set(ids)) if (!await isThere(id, user)) lacking.push(id);
  return {lacking};
});
define('AI_BringTexture', account, perMinute(60), {id: Id, picture: Bytes(LARGEST_WORN)}, (request, user) => inTurn(`picture ${user.id} ${request.params.id}`, async () => {
  const broughtAs = request.params.id;
  if (await isThere(broughtAs, user)) return;
  await bring(request, SMALL, {kind: 'texture'}, result => saveTexture(new Parse.Object('AITextureEvent', {user, broughtAs}), result));
}));

// ---- Stickers and sounds for replays

const STICKER = {image: 'resultSticker', gpu: 'resultImageKtx2', thumb: 'resultImageThumb'}, STICKER_SIDE = 512;

// Making a sound takes a tenth of a second, so the answer waits for it.
async function makeSound(request, prompt) {
  const sound = soundFrom(prompt);
  if (!sound) refuse(`No sound is known for that. Try one of these: ${knownSounds.join(', ')}.`);
  const {user} = request, leave = await enter(request, SMALL);
  try {
    const resultAudio = await files.save('sound.wav', waveOf(sound));
    const event = new Parse.Object('AIGenericEvent', {user, targetKey: 'replay_sfx', userPrompt: prompt, status: 'complete', resultAudio, durationSeconds: sound.length});
    await event.save(null, MASTER);
    return {eventId: event.id, waitUrl: await pictures.ready()};
  } finally {
    leave();
  }
}

define('ReplayAI_Generate_v1', account, perMinute(30), {kind: Text(20), prompt: Text(200), requestId: Words(100)}, request => once(request, async () => {
  const {kind, prompt} = request.params;
  if (kind !== 'sticker') return makeSound(request, prompt);
  const event = new Parse.Object('AIGenericEvent', {targetKey: 'replay_sticker', userPrompt: prompt});
  const job = {kind: 'logo', prompt, width: STICKER_SIDE, height: STICKER_SIDE, seed: Math.floor(Math.random() * 1e6)};
  const {ktx2WaitUrl} = await order(request, event, job, undefined, STICKER);
  return {eventId: event.id, waitUrl: ktx2WaitUrl};
}));

define('ReplayAI_Resolve_v1', anybody, perMinute(300), {ids: List(50, Id)}, async request => {
  const [id = ''] = request.params.ids, event = await findOne('AIGenericEvent', {objectId: id, status: 'complete'});
  const file = event?.get('resultSticker') ?? event?.get('resultAudio');
  return {assets: file ? {[id]: {url: file.url(), thumbUrl: event.get('resultImageThumb')?.url() ?? null, duration: event.get('durationSeconds') ?? 0}} : {}};
});

// ---- Textures: the answer waits for the picture

async function saveTexture(event, {png, thumb}) {
  const [resultFile, iconFile] = await Promise.all([files.save('texture.png', png), files.save('icon.jpg', thumb)]);
  await event.save({resultFile, iconFile}, MASTER);
}

define('AI_CreateTexture', account, perMinute(30), {prompt: Text(2000), tag: Text(60), width: Maybe(Count(64, 2048)), height: Maybe(Count(64, 2048)), temperatureOverride: Maybe(Decimal), requestId: Words(100)}, request => once(request, async () => {
  if (pictures.isOffline()) refuse(OFFLINE);
  const {prompt: userPrompt, tag, width: wide = 512, height = 512} = request.params;
  const event = new Parse.Object('AITextureEvent', {user: request.user, tag, userPrompt});
  const isSign = tag === 'sign', width = wide * (isSign ? 2 : 1);  // a sign is twice as wide as high
  const job = {kind: isSign ? 'sign' : 'texture', prompt: userPrompt, width, height, seed: Math.floor(Math.random() * 1e6), creativity: creativityOf(request)};
  const leave = await enter(request, LARGE);
  await pictures.makeNow(job, undefined, result => saveTexture(event, result), payerOf(request)).finally(leave);
  return event;
}));

// ---- The choices that the game offers

define('AI_GetGenerationConfig', anybody, perMinute(60), {}, () => ({placements: offers.placements, pills: Object.fromEntries(KINDS.map(kind => [kind, {groups: offers.pills[kind] ?? []}]))}));
define('AI_GetPills', anybody, perMinute(60), {targetKey: Words(20)}, request => ({groups: offers.pills[request.params.targetKey] ?? []}));
