// Notes for whom each file is kept. All that lies here because of somebody counts towards their share of the disk, whoever has
// written it, and however long ago. Whoever is over their share keeps everything, and stores nothing new until they have deleted
// something, except careers, which have a share of their own. Accounts are free, so each address has a share, too.
const {createHmac} = require('node:crypto');
const {statfs} = require('node:fs/promises');
const failures = require('./failures');
const {PLAYERS, addressOf} = require('./senders');
const {sql} = require('./sql');

// Of a player: a part of the disk, and so many bytes at most. All players at one address have as much as PLAYERS of them, within
// their part of the disk. Levels have a share of their own, too, which cloud/kept.js checks.
const SHARES = {others: {part: 1 / 10, most: 8 * 2 ** 30, together: 1 / 2}, careers: {part: 1 / 20, most: 2 ** 30, together: 1 / 8}};
const FULL = {
  others: 'What you keep here fills your share of this server\'s disk. Delete some of it first.',
  careers: 'Your saved games fill your share of this server\'s disk. Delete one to save another.',
};
const FULL_TOGETHER = 'All who play at your address fill its share of this server\'s disk.';

// The address itself isn't stored.
const placeOf = address => createHmac('sha256', Parse.masterKey).update(address).digest('hex').slice(0, 20);

// For whom the present request stores files: for its sender, unless `keepFor` has named somebody else, like a world's owner.
// Undefined: the server stores something for itself.
function keeper() {
  const request = failures.response()?.req;
  // Noted, since nobody can tell any more where a request came from once its line has ended. A picture is painted longer than that
  return request && (request.keeper ??= {owner: request.auth?.user?.id ?? '', place: placeOf(addressOf(request))});
}
function keepFor(owner = '', place = '') {
  const request = failures.response()?.req;
  if (request) request.keeper = {owner, place};
}

// Careers count for themselves; levels and all others together, for an address.
const KEPT = `
  SELECT coalesce(sum(bytes) FILTER (WHERE owner = $1 AND kind = $3), 0)::float8 AS own,
         coalesce(sum(bytes) FILTER (WHERE place = $2 AND (kind = 'careers') = ($3 = 'careers')), 0)::float8 AS together
  FROM "KeptFile" WHERE (owner = $1 AND $1 <> '') OR (place = $2 AND $2 <> '')`;

let makeRoom = async () => 0;
// `work` deletes what may go by itself, of this player and for so many bytes, and returns how many it has freed.
const onFull = work => { makeRoom = work; };

const isFull = why => { throw new Parse.Error(Parse.Error.VALIDATION_ERROR, why); };

// Throws if there is no room for so many bytes more. `replaces`: something of the same kind goes for it, so only the address counts.
async function need(kind, bytes, {replaces = false} = {}) {
  const who = keeper();
  if (!who || bytes <= 0) return;
  const {part, most, together} = SHARES[kind], {blocks, bsize} = await statfs('.'), disk = blocks * bsize, share = Math.min(disk * part, most);
  const [kept] = await sql(KEPT, [who.owner, who.place, kind]), missing = kept.own + bytes - share;
  if (kept.together + bytes > Math.max(Math.min(share * PLAYERS, disk * together), share)) isFull(FULL_TOGETHER);
  if (!who.owner || replaces || missing <= 0) return;
  if (kind !== 'others' || await makeRoom(who.owner, missing) < missing) isFull(FULL[kind]);
}

// Of the disk. It has room for only so many files, usually one for each 16 KB, so smaller ones count as much.
const spaceOf = bytes => Math.max(bytes, 16 << 10);

const markOf = name => name.match(/^[0-9a-f]{32}/)?.[0];  // the random part with which each file's name begins

async function note(name, kind, bytes, who = keeper()) {
  if (who && markOf(name)) await sql(`
    INSERT INTO "KeptFile" ("objectId", "createdAt", "updatedAt", owner, place, kind, bytes) VALUES ($1, now(), now(), $2, $3, $4, $5)
    ON CONFLICT ("objectId") DO UPDATE SET bytes = greatest("KeptFile".bytes, $5)`, [markOf(name), who.owner, who.place, kind, spaceOf(bytes)]);
}
const isNoted = async () => new Set((await sql('SELECT "objectId" AS mark FROM "KeptFile"')).map(one => one.mark));
const forget = async name => markOf(name) && sql('DELETE FROM "KeptFile" WHERE "objectId" = $1', [markOf(name)]);

module.exports = {keeper, keepFor, onFull, need, spaceOf, note, isNoted, forget, markOf, placeOf};
