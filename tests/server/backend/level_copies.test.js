// What a player saves lies in their account, too. A copy goes only when a later one has gone on from it, and drafts with a note
// only when their maker agrees.
const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

let backend;
before(async () => backend = await Backend.start());
after(() => backend.stop());

const told = {Name: 'Park', GameModes: [2], GameModeData: {FREESTYLE: 1}, ScriptedModeNames: ['Tag']};

// One machine of a player, with one level.
class Machine {
  constructor(session, ownId = 'park') { Object.assign(this, {session, ownId, past: []}); }
  call(name, more) { return backend.result(this.session, name, {ownId: this.ownId, ...more}); }
  build(state) {
    if (this.state) this.past.push(this.state);
    this.state = state;
    return this;
  }
  get lineage() { return {state: this.state, past: this.past.join(' ')}; }
  keep(more) { return this.call('KeepLevelCopy', {...this.lineage, told, levelEditorVersion: 7, data: bytes(9), ...more}); }
  async save(revisionText, isPublished = false) {
    const {level} = await this.call('SaveLevel_v6', {...this.lineage, level: this.level, name: 'Park', gameModes: [2], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), revisionText, isPublished});
    this.level = level.objectId;
  }
  latest() { return this.call('GetLevelCopy'); }
  async listed(part) { return (await this.call('GetRevisions', {level: this.level, levelEditorVersion: 99, limit: 99, ...part})).map(one => one.revisionText || one.state); }
  // Another machine that has copied this folder.
  copy() { return Object.assign(new Machine(this.session, this.ownId), {state: this.state, past: [...this.past], level: this.level}); }
}

test('an account has the last copy of each level, which only its maker sees, and another machine finds it', async () => {
  const anna = await backend.join('Anna'), here = new Machine(anna);
  for (const state of ['a', 'b']) ({level: here.level} = await here.build(state).keep({picture: bytes(5)}));
  const {level, revision} = await new Machine(anna).latest();
  assert.deepEqual([level.Name, revision.state, revision.past, revision.told, Boolean(revision.picture), revision.binaryExists], ['Park', 'b', 'a', told, true, true]);
  assert.deepEqual([await here.listed(), (await here.call('ListLevelCopies')).levels], [[], [{level: here.level, ownId: 'park', isKept: true, isPublished: false, state: 'b'}]]);
  const own = async publishedOnly => (await here.call('GetLevels_v7', {returnCount: 9, filterOwner: true, publishedOnly, gameModes: ['FREESTYLE'], internalFilters: ['TEST'], filterTemplate: 0})).levels.length;
  assert.deepEqual([await own(-1), await own(1)], [1, 0]);
  assert.match((await backend.call('GetLevel_v3', {level: here.level}, await backend.join('Ben'))).error, /not found/);

  await here.save('the first version', true);
  await here.build('c').keep({told: {...told, Name: 'Park by night'}});
  const {result: seen} = await backend.call('GetLevel_v3', {level: here.level});
  assert.deepEqual([seen.Name, await here.listed(), (await here.latest()).revision.told.Name], ['Park', ['the first version'], 'Park by night']);
});

test('whoever registers with a hundred levels has them all in the account at once', async () => {
  const zoe = await backend.join('Zoe');
  for (let i = 0; i < 100; i++) await new Machine(zoe, `level ${i}`).build('a').keep();
  assert.equal((await new Machine(zoe).call('ListLevelCopies')).levels.length, 100);
});

test('a copy counts with what it tells of its past', async () => {
  await new Machine(await backend.join('Cleo')).build('now').keep({past: 'x'.repeat(60_000)});
  assert.ok(Number(backend.sql(`SELECT bytes FROM "Revision" JOIN "_User" ON author = "_User"."objectId" WHERE username = 'Cleo'`)) > 60_000);
});

test('a copy gives way only to one that has gone on from it, and a draft with a note to none', async () => {
  const desktop = new Machine(await backend.join('Carl'));
  await desktop.build('a').save('Before the big change');
  await desktop.build('b').save('After the big change');
  const laptop = desktop.copy();
  assert.equal((await desktop.build('c').keep()).isApart, false);
  assert.equal((await laptop.build('d').keep()).isApart, true);
  assert.deepEqual(await laptop.listed(), ['c', 'After the big change', 'Before the big change']);
  await laptop.build('e').save('All together now');
  assert.deepEqual(await laptop.listed(), ['All together now', 'c', 'After the big change', 'Before the big change']);
  await laptop.save('All together now');
  assert.equal((await laptop.listed()).length, 4, 'the first answer was lost');
  const numbers = (await laptop.call('GetRevisions', {level: laptop.level, levelEditorVersion: 99, limit: 99})).map(one => one.revisionNumber);
  assert.deepEqual(numbers, [4, 3, 2, 1]);
  assert.deepEqual(await laptop.listed({skip: 2, limit: 1}), ['After the big change']);
});

test('who goes back to an older revision and saves keeps both, and no machine speaks of another one', async () => {
  const here = new Machine(await backend.join('Emil'));
  await here.build('a').save('First version', true);
  await here.build('b').keep();
  const elsewhere = here.copy();
  assert.equal(await here.call('KeepAsRevision', {state: 'b'}), true);
  assert.equal((await here.build('back at a').keep()).isApart, false);
  assert.deepEqual(await here.listed(), ['b', 'First version']);
  const {state, past} = (await elsewhere.latest()).revision;
  assert.deepEqual([state, past.split(' ')], ['back at a', ['a', 'b']], 'the other machine takes it without a question');
  await here.save('First version', true);
  assert.deepEqual(await here.listed(), ['First version', 'b', 'First version'], 'the same note publishes it once more');
  assert.equal(await here.call('KeepAsRevision', {state: 'never sent'}), false);
});

test('who publishes the same level with another description sees that', async () => {
  const here = new Machine(await backend.join('Finn'));
  await here.build('a').save('First version', true);
  const level = {level: here.level, name: 'Castle', gameModes: [2], gameModeData: {FREESTYLE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9)};
  await here.call('SaveLevel_v6', {...here.lineage, ...level, description: 'With a moat', revisionText: 'First version', isPublished: true});
  const {Name, Description} = await here.call('GetLevel_v3', {level: here.level});
  assert.deepEqual([Name, Description, (await here.listed()).length], ['Castle', 'With a moat', 1]);
});

test('what its maker deletes stays deleted, but work that was done since is saved', async () => {
  const here = new Machine(await backend.join('Dora'));
  const states = async () => (await here.call('ListLevelCopies')).levels.map(one => one.state), deleted = async () => (await here.call('ListLevelCopies')).deleted;
  await here.build('a').keep();
  const elsewhere = here.copy();
  await elsewhere.build('b').keep();
  await here.call('DropLevelCopy', here.lineage);
  assert.deepEqual([await states(), await deleted()], [['b'], []], 'it was changed elsewhere');
  await elsewhere.call('DropLevelCopy', elsewhere.lineage);
  assert.deepEqual([await states(), (await deleted()).includes('park')], [[], true]);

  await here.build('c').save('It has a note');
  const other = here.copy();
  await here.build('d').keep();
  await here.call('DropLevelCopy', here.lineage);
  assert.deepEqual(await states(), ['c'], 'the draft stays');
  await here.call('DeleteLevel_v3', {level: here.level});
  const old = other.level;
  await other.build('e').save('Still building here');
  assert.notEqual(other.level, old);
  assert.deepEqual(await states(), ['e']);
});
