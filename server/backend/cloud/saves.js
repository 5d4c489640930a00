// Saved games: archives of a career with a picture, which only their own player can see. Each machine uses its own names,
// but two machines may have the same name if somebody copied the game's folder, and a player may go on with an older career.
// So names and dates don't decide what is outdated. A copy is only replaced if another one has gone on from it, or if its
// player deletes it.
const {MASTER, signedIn, wrong, refuse} = require('./checks');
const {define, defineDeletion, account, perMinute} = require('./rights');
const {Text, Whole, Decimal, Bytes, Maybe} = require('./forms');
const {findAll, findOne, inTurn} = require('./records');
const {Lineage, LINEAGE} = require('./lineage');
const {contentOf} = require('../reading');
const files = require('../files');
const ledger = require('../ledger');
const {addressOf} = require('../senders');
const {takeShare} = require('../shares');

// The most that a player can save by hand. Automatic saves may be as many again, since nobody would notice if they failed.
const MOST_SAVES = 100;

const nameOf = ({params: {name}}) => /^[\w.-]+$/.test(name) ? name : wrong('That is no name for a saved game.');

async function ownSave(request) {
  const save = await findOne('SavedGame', {user: signedIn(request), name: nameOf(request)});
  if (!save) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'There is no such saved game.');
  return save;
}

const filesOf = (save, ...fields) => fields.map(field => save.get(field)).filter(Boolean);
async function discard(old) {  // a file that can't be deleted is no reason to fail
  for (const file of old) await files.adapter.deleteFile(file.name()).catch(() => {});
}

const isAutomatic = save => save.get('name').startsWith('AUTO_SAVE');

// ---- Which copy is a continuation of which

// Older versions of the game send no states: their saves replace the last one with the same name.
const stateOf = save => save.get('career')?.state;
// All copies of a player are compared with each other, so each one's states are collected only once.
const known = new WeakMap();
function statesOf(save) {
  if (!known.has(save)) known.set(save, new Lineage({state: stateOf(save), past: save.get('past')}));
  return known.get(save);
}
const hasGoneOn = (later, earlier) => stateOf(earlier) ? statesOf(later).hasGoneOnFrom(statesOf(earlier)) : !stateOf(later) && later.get('name') === earlier.get('name');

// If both copies have the same state, the older one is outdated, so that one of them always stays.
const isOutdatedBy = (save, other) => other !== save && hasGoneOn(other, save) &&
  (!hasGoneOn(save, other) || other.get('savedAt') > save.get('savedAt') || (other.get('savedAt') === save.get('savedAt') && other.id > save.id));
const isOutdated = (save, all) => all.some(other => isOutdatedBy(save, other));

// A state can only be asked for if there is a copy in it. So each copy remembers those of all others that the player has here, and
// the latest, which may lie on other machines.
const MOST_STATES = 1000;
function pastOf(past, all) {
  const states = past.split(' '), here = new Set(all.map(stateOf));
  return states.filter((state, at) => at >= states.length - MOST_STATES || here.has(state)).join(' ');
}

// ---- Saving

// When the name is needed for another career, the last copy of a career gets a name of its own:
// "AUTO_SAVE_REPLACED_1798704000000.<machine>".
const nameForLast = save => `AUTO_SAVE_REPLACED_${save.get('savedAt')}${save.get('name').match(/\.\w+$/)?.[0] ?? ''}`;

// The record that the new copy replaces, if any. If the record with the same name would be lost by that, it is renamed.
async function findPlace(all, fresh) {
  const named = all.find(save => save.get('name') === fresh.get('name')), others = [fresh, ...all.filter(save => save !== named)];
  if (named && others.some(other => hasGoneOn(other, named))) return named;
  if (named) await named.save({name: nameForLast(named)}, MASTER);
  if (all.length < MOST_SAVES) return undefined;
  const outdated = all.filter(save => isAutomatic(save) && isOutdated(save, [fresh, ...all])).toSorted((a, b) => a.get('savedAt') - b.get('savedAt'));
  if (!outdated.length && all.length >= (isAutomatic(fresh) ? 2 * MOST_SAVES : MOST_SAVES))
    refuse(`You have ${all.length} saved games. Delete one to save another.`);
  return outdated[0];
}

// Careers have their own share of the disk, so a player who has used up the other shares can still save. Only the additional
// bytes count.
async function needShare(request, old) {
  const {data, picture} = request.params, sizes = await Promise.all(old.map(file => files.sizeOf(file.name()).catch(() => 0)));
  const more = data.length + (picture?.length ?? 0) - sizes.reduce((sum, size) => sum + size, 0);
  if (more > 0 && !takeShare('careers', {account: request.user.id, address: addressOf(request)}, more)) refuse('The server has no room for more saved games.');
  await ledger.need('careers', more, {replaces: old.length > 0});
}

const CAREER = {...LINEAGE, state: Text(40), cash: Whole, trucks: Whole, played: Decimal};

// The old files are deleted only after the new ones are complete.
define('SaveGame', account, perMinute(30), {name: Text(80), data: Bytes(24 << 20), picture: Maybe(Bytes(8 << 20)), career: Maybe(CAREER)}, request => {
  const user = request.user, {past = '', ...career} = request.params.career ?? {}, name = nameOf(request);
  return inTurn(`saves ${user.id}`, async () => {
    const all = await findAll('SavedGame', {user}), told = {name, savedAt: Date.now(), career, past: pastOf(past, all)};
    const fresh = new Parse.Object('SavedGame', told);
    const isReplaced = save => save.get('name').startsWith('AUTO_SAVE_REPLACED');
    // One such copy of each state is enough.
    if (isReplaced(fresh) && all.some(save => isReplaced(save) && career.state && stateOf(save) === career.state)) return;
    const replaced = await findPlace(all, fresh), old = replaced ? filesOf(replaced, 'data', ...(request.params.picture ? ['picture'] : [])) : [];
    await needShare(request, old);
    const data = await files.save('game.zip', request.params.data, 'career');
    const picture = request.params.picture && await files.save('game.png', request.params.picture, 'career');
    const save = replaced ?? new Parse.Object('SavedGame');
    await save.save({user, ...told, data, ...(picture && {picture})}, MASTER);  // without a new picture, the old one stays
    await discard(old);
  });
});

// `state`: the state of the career that is open in the game. `hasGoneOn` marks copies that continue it, which the game then
// offers.
define('ListSavedGames', account, perMinute(60), {state: Maybe(Text(40))}, async ({user, params: {state}}) => {
  const all = await findAll('SavedGame', {user});
  return {saves: all.toSorted((a, b) => b.get('savedAt') - a.get('savedAt')).map(save => ({
    ...save.get('career'), name: save.get('name'), savedAt: save.get('savedAt'), picture: save.get('picture') ?? null,
    isLatest: !isOutdated(save, all), hasGoneOn: statesOf(save).knows(state),
  }))};
});

define('LoadSavedGame', ownSave, perMinute(120), {name: Text(80)}, async (request, save) => ({data: await contentOf(save.get('data'), request)}));

defineDeletion('DeleteSavedGame', ownSave, perMinute(120), {name: Text(80)}, async (request, save) => {
  await save.destroy(MASTER);
  await discard(filesOf(save, 'data', 'picture'));
});
