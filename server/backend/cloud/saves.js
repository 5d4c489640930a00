// Saved games: archives of a career, each with a picture, for their own player only. Each machine writes under names of its
// own, so that a new one cannot replace what another keeps.
const {MASTER, signedIn, wrong, refuse} = require('./checks');
const {define, defineDeletion, account, perMinute} = require('./rights');
const {Text, Bytes, Maybe} = require('./forms');
const {findAll, findOne, inTurn} = require('./records');
const {contentOf} = require('../reading');
const files = require('../files');
const {addressOf} = require('../senders');
const {takeShare} = require('../shares');

const MOST_SAVES = 100;  // a machine has 24 automatic ones, and one by hand for each day on which its player wants it

const nameOf = ({params: {name}}) => /^[\w.-]+$/.test(name) ? name : wrong('That is no name for a saved game.');

async function ownSave(request) {
  const save = await findOne('SavedGame', {user: signedIn(request), name: nameOf(request)});
  if (!save) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'There is no such saved game.');
  return save;
}

const filesOf = save => ['data', 'picture'].map(field => save.get(field)).filter(Boolean);
async function discard(old) {  // a file that stays behind is no reason to fail
  for (const file of old) await files.adapter.deleteFile(file.name()).catch(() => {});
}

const isAutomatic = name => name.startsWith('AUTO_SAVE');

// Whose place a new one takes: of those with its name, or, where there is no room, of the oldest that the game has saved by itself.
// Even if the player has saved all others by hand, there is room for one that the game saves by itself: nobody would hear that it failed.
function toReplace(all, name) {
  const known = all.find(one => one.get('name') === name);
  if (known || all.length < MOST_SAVES) return known;
  const automatic = all.filter(one => isAutomatic(one.get('name'))).toSorted((a, b) => a.get('savedAt') - b.get('savedAt'));
  if (!isAutomatic(name) && all.length - automatic.length >= MOST_SAVES) refuse(`You have ${MOST_SAVES} saved games. Delete one to save another.`);
  return automatic[0];
}

// Careers have a share of their own, so nobody who has filled the others loses one. What replaces as much as it brings costs nothing.
async function needShare(request, old) {
  const {data, picture} = request.params, sizes = await Promise.all(old.map(file => files.sizeOf(file.name()).catch(() => 0)));
  const more = data.length + (picture?.length ?? 0) - sizes.reduce((sum, size) => sum + size, 0);
  if (more > 0 && !takeShare('careers', {account: request.user.id, address: addressOf(request)}, more)) refuse('The server has no room for more saved games.');
}

// The old one is there until the new one is whole.
define('SaveGame', account, perMinute(30), {name: Text(80), data: Bytes(24 << 20), picture: Maybe(Bytes(8 << 20))}, request => {
  const user = request.user, name = nameOf(request);
  return inTurn(`saves ${user.id}`, async () => {
    const replaced = toReplace(await findAll('SavedGame', {user}), name), old = replaced ? filesOf(replaced) : [];
    await needShare(request, old);
    const data = await files.save('game.zip', request.params.data, files.FOR_RECORDS);
    const picture = request.params.picture && await files.save('game.png', request.params.picture, files.FOR_RECORDS);
    const save = replaced ?? new Parse.Object('SavedGame');
    if (!picture) save.unset('picture');
    await save.save({user, name, data, savedAt: Date.now(), ...(picture && {picture})}, MASTER);
    await discard(old);
  });
});

define('ListSavedGames', account, perMinute(60), {}, async request => ({
  saves: (await findAll('SavedGame', {user: request.user})).map(one => ({name: one.get('name'), savedAt: one.get('savedAt'), picture: one.get('picture') ?? null}))
    .toSorted((a, b) => b.savedAt - a.savedAt),
}));

define('LoadSavedGame', ownSave, perMinute(120), {name: Text(80)}, async (request, save) => ({data: await contentOf(save.get('data'), request)}));

defineDeletion('DeleteSavedGame', ownSave, perMinute(120), {name: Text(80)}, async (request, save) => {
  await save.destroy(MASTER);
  await discard(filesOf(save));
});
