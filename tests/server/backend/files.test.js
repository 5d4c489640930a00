const assert = require('node:assert/strict');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const {test} = require('node:test');
global.Parse = require('../../../server/backend/node_modules/parse/node');
const {adapter} = require('../../../server/backend/files');

test('a disk without room refuses an upload, and keeps nothing of it', async () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'files_'));
  process.chdir(folder);
  fs.mkdirSync('files');
  fs.symlinkSync('/dev/full', 'files/full');
  await assert.rejects(adapter.createFile('full', Buffer.alloc(10)), {code: 'ENOSPC'});
  await assert.rejects(adapter.createFile('endless', {length: 2 ** 60}), /The server is full/);
  assert.deepEqual(fs.readdirSync('files'), []);
  await adapter.createFile('small', Buffer.alloc(10));
  assert.equal((await adapter.getFileData('small')).length, 10);
  process.chdir('/');
  fs.rmSync(folder, {recursive: true});
});
