// Tests how a player gets a new password: by mail, and from the operator.
const assert = require('node:assert/strict');
const {execFileSync} = require('node:child_process');
const net = require('node:net');
const fs = require('node:fs');
const path = require('node:path');
const {after, before, test} = require('node:test');
const {Backend} = require('./backend');

// A mail server that does just enough to receive mails.
class Post {
  mails = [];

  async open() {
    this.server = net.createServer(socket => {
      let body, rest = '';
      const say = line => socket.write(line + '\r\n');
      const hear = line => {
        if (body === undefined) return /^DATA/i.test(line) ? (body = '', say('354 go on')) : say(/^QUIT/i.test(line) ? '221 bye' : '250 fine');
        if (line !== '.') return body += line + '\n';
        this.mails.push(body.replaceAll('=\n', ''));
        body = undefined;
        say('250 taken');
      };
      socket.on('error', () => {}).on('data', data => {
        const lines = (rest + data).split('\r\n');
        rest = lines.pop();
        lines.forEach(hear);
      });
      say('220 here');
    });
    await new Promise(resolve => this.server.listen(0, '127.0.0.1', resolve));
    return `smtp://127.0.0.1:${this.server.address().port} game@example.org`;
  }

  // Waits until so many mails have arrived, since the backend answers before it has sent them.
  async holds(count) {
    for (let i = 0; i < 600 && this.mails.length < count; i++) await new Promise(resolve => setTimeout(resolve, 50));
  }
}

const post = new Post();
let backend;
before(async () => {
  process.env.GRAVELMAW_MAIL = await post.open();
  backend = await Backend.start();
});
after(() => (backend.stop(), post.server.close()));

const canEnter = async (name, password) => Boolean((await backend.call('LogInAsyncCaseInsensitive', {emailOrUsername: name, password})).result);
const setPassword = (name, code, newPassword) => backend.call('ResetPasswordWithCode', {emailOrUsername: name, code, newPassword});

test('the code comes by mail, and nowhere else', async () => {
  await backend.join('Anna');
  const answers = [await backend.call('RequestPasswordResetCode', {emailOrUsername: 'Nobody'}), await backend.call('RequestPasswordResetCode', {emailOrUsername: 'anna'})];
  assert.deepEqual(answers[0], answers[1]);
  await post.holds(1);
  assert.equal(post.mails.length, 1);
  assert.match(post.mails[0], /^To: Anna@example.org$/im);
  const [, code] = post.mails[0].match(/code is (\d{6})/);
  assert.ok((await setPassword('anna', code === '111111' ? '222222' : '111111', 'stolen')).error);
  assert.equal((await setPassword('anna', code, 'hunter3')).result, true);
  assert.ok(await canEnter('Anna', 'hunter3'));
  assert.ok((await setPassword('anna', code, 'again')).error);
  assert.ok(!backend.said.includes(code));
});

test('a stranger who asks again and again neither fills the mailbox nor takes the code away', async () => {
  await backend.join('Bert');
  const before = post.mails.length;
  for (let minutes = 0; minutes < 12; minutes++) {
    await backend.call('RequestPasswordResetCode', {emailOrUsername: 'Bert'});
    await backend.setClock(backend.now() + 61_000);
  }
  await post.holds(before + 5);
  const codes = post.mails.slice(before).map(mail => mail.match(/code is (\d{6})/)[1]);
  assert.deepEqual([codes.length, new Set(codes).size], [5, 1]);
  assert.equal((await setPassword('Bert', codes[0], 'hunter4')).result, true);
});

test('many who ask at once for a code cause a single mail', async () => {
  await backend.join('Cleo');
  const before = post.mails.length;
  await Promise.all(Array.from({length: 30}, () => backend.call('RequestPasswordResetCode', {emailOrUsername: 'Cleo'})));
  await backend.join('Dirk');
  await backend.call('RequestPasswordResetCode', {emailOrUsername: 'Dirk'});
  await post.holds(before + 2);
  assert.deepEqual(post.mails.slice(before).map(mail => mail.match(/^To: (\w+)/im)[1]), ['Cleo', 'Dirk']);
});

test('a password has six letters', async () => {
  const user = {username: 'Greta', email: 'greta@example.org'};
  assert.equal((await backend.send('POST', 'users', {...user, password: 'abcde'})).status, 400);
});

test('a list is no address', async () => {
  const register = (username, email) => backend.send('POST', 'users', {username, password: 'hunter2', email});
  for (const email of ['a@x.org, b@x.org', 'All: a@x.org;', '<a@x.org>', '"a b"@x.org', 'a@x.org b@x.org', 'a@x.org\nb@x.org', '@x.org', 'a@'])
    assert.equal((await register('Carla', email)).status, 400, email);
  for (const [username, email] of [['Carla', "c.o'neil+game@mail.example.org"], ['Dörte', 'dörte@bücher.example'], ['Eve', 'eve@home']])
    assert.equal((await register(username, email)).status, 201, email);
});

test('an account that has a list from before gets no mail', async () => {
  await backend.join('Frank');
  backend.sql(`UPDATE "_User" SET email = 'a@x.org, b@x.org' WHERE username = 'Frank'`);
  const before = post.mails.length;
  await backend.call('RequestPasswordResetCode', {emailOrUsername: 'Frank'});
  await backend.call('RequestPasswordResetCode', {emailOrUsername: 'Eve'});
  await post.holds(before + 1);
  assert.deepEqual(post.mails.slice(before).map(mail => mail.match(/^To: (.*)$/im)[1]), ['eve@home']);
});

test('a mail server that is gone is told, to all alike', async () => {
  post.server.close();
  for (const emailOrUsername of ['anna', 'nobody']) assert.match((await backend.call('RequestPasswordResetCode', {emailOrUsername})).error, /cannot be sent/);
});

test('the operator makes a code, also on a server for a network', async () => {
  assert.ok((await backend.call('MakePasswordResetCode', {emailOrUsername: 'anna'})).error);
  fs.writeFileSync(path.join(backend.folder, 'address'), backend.url.replace('127.0.0.1', '192.0.2.1'));
  const said = execFileSync(path.join(__dirname, '../../../server/backend/reset_code'), [backend.folder, 'anna'], {encoding: 'utf8'});
  assert.equal((await setPassword('anna', said.slice(0, 6), 'hunter4')).result, true);
  assert.ok(await canEnter('anna', 'hunter4'));
});
