// A game asks a server whether it is the one that gave it its session, before it sends that.
const assert = require('node:assert/strict');
const {createHash, createHmac} = require('node:crypto');
const {after, before, test} = require('node:test');
const {Backend} = require('./backend');

let backend, anna, player;
before(async () => {
  process.env.GRAVELMAW_PROXY = '127.0.0.1';  // so a header can name the sender's address
  backend = await Backend.start();
  anna = await backend.join('Anna');
  player = (await backend.send('GET', 'users/me', undefined, anna)).objectId;
});
after(() => backend.stop());

test('a server proves that it knows a session, without seeing it, and only for its own addresses', async () => {
  const {port} = new URL(backend.url), question = 'x7';
  const proofOf = async (token, address) => (await backend.result(undefined, 'ProveSession', {player, session: createHash('sha256').update(token).digest('hex'), question, address})).proof;
  const right = address => createHmac('sha256', anna).update(`${question} ${address}`).digest('hex');
  for (const address of ['', `127.0.0.1:${port}`, `localhost:${port}`]) assert.equal(await proofOf(anna, address), right(address), address);
  // A server that lies would pass the question on to us, with its own address.
  for (const address of [`192.168.0.12:${port}`, '127.0.0.1:1', 'liar.example.org:7461', '127.0.0.1', '@', `127.0.0.1:${port}@liar.example.org`])
    assert.equal(await proofOf(anna, address), undefined, address);
  assert.equal(await proofOf('r:guessed', ''), undefined);
  // In another house, another machine has our address, and passes on what it is asked.
  const parameters = {player, session: createHash('sha256').update(anna).digest('hex'), question, address: `127.0.0.1:${port}`};
  const fromOutside = await backend.send('POST', 'functions/ProveSession', parameters, undefined, {'X-Forwarded-For': '203.0.113.7'});
  assert.deepEqual(fromOutside.result, {});
  await backend.send('POST', 'logout', {}, anna);
  assert.equal(await proofOf(anna, ''), undefined);
});

test('behind a proxy in the house, a server proves itself where the player has signed in', async () => {
  const dora = await backend.join('Dora'), {objectId} = await backend.send('GET', 'users/me', undefined, dora);
  const isProved = async (address, signedInAt, sender) => {
    const word = createHmac('sha256', dora).update(`signed-in-at:${signedInAt}`).digest('hex');
    const parameters = {player: objectId, session: createHash('sha256').update(dora).digest('hex'), question: 'x7', address, word};
    return 'proof' in (await backend.send('POST', 'functions/ProveSession', parameters, undefined, sender && {'X-Forwarded-For': sender})).result;
  };
  const home = '192.168.0.5:80';
  for (const [address, signedInAt, sender, isRight] of [
    [home, home, '192.168.0.9', true],
    [home, home, '203.0.113.7', false],  // another house's machine has this address, too, and passes on what it is asked
    [home, home, undefined, false],  // perhaps a tunnel, and no proxy
    ['192.168.0.6:80', home, '192.168.0.9', false],
    ['203.0.113.5:80', '203.0.113.5:80', '192.168.0.9', false],
  ]) assert.equal(await isProved(address, signedInAt, sender), isRight, `${address} for ${sender}`);
});

test('the proof is for the line if the question comes from where the game says that it is', async () => {
  const emma = await backend.join('Emma'), {objectId} = await backend.send('GET', 'users/me', undefined, emma);
  const signed = (key, text) => createHmac('sha256', key).update(text).digest('hex');
  for (const [from, sender, isForLine] of [
    ['192.168.0.9', '192.168.0.9', true],
    ['fd00::9', 'fd00::9', true],
    ['192.168.0.33', '10.8.0.5', false],  // a friend's machine passes on what a laptop in his house asks. Or an honest router
    ['', '192.168.0.9', false],  // an older game
  ]) {
    const parameters = {player: objectId, session: createHash('sha256').update(emma).digest('hex'), question: 'x7', address: '', from};
    const {result} = await backend.send('POST', 'functions/ProveSession', parameters, undefined, {'X-Forwarded-For': sender});
    assert.equal(result.proof, signed(isForLine ? signed(emma, from) : emma, 'x7 '), `${from} by ${sender}`);
  }
});

// The operator has named the machine's address in the house. In another house, another machine has it.
test('whoever comes by a tunnel that ends on the machine is not taken for somebody in the house', async () => {
  const home = Object.assign(new Backend(), {folder: `${backend.folder}_home`, address: '192.168.77.7', env: {GRAVELMAW_PROXY: ''}});
  await home.run();
  try {
    const {port} = new URL(home.url), at = (host, address) => {
      home.url = `http://${host}:${port}/parse`;
      return home.result(undefined, 'ProveSession', {player: id, session: createHash('sha256').update(session).digest('hex'), question: 'x7', address: `${address}:${port}`});
    };
    home.url = `http://127.0.0.1:${port}/parse`;
    const session = await home.join('Carl'), {objectId: id} = await home.send('GET', 'users/me', undefined, session);
    assert.deepEqual(await at('127.0.0.1', '192.168.77.7'), {});
    for (const own of ['127.0.0.1', '[::1]']) assert.ok((await at(own, own)).proof, own);
  } finally {
    await home.stop();
  }
});

test('at an address of a VPN, a server proves itself only to who comes by one', async () => {
  const home = Object.assign(new Backend(), {folder: `${backend.folder}_vpn`, address: '100.64.77.7'});
  await home.run();
  try {
    const {port} = new URL(home.url);
    home.url = `http://127.0.0.1:${port}/parse`;
    const session = await home.join('Dora'), {objectId: player} = await home.send('GET', 'users/me', undefined, session);
    const isProved = async (address, sender) => {
      const parameters = {player, session: createHash('sha256').update(session).digest('hex'), question: 'x7', address: `${address}:${port}`};
      return 'proof' in (await home.send('POST', 'functions/ProveSession', parameters, undefined, {'X-Forwarded-For': sender})).result;
    };
    for (const [address, sender, isRight] of [
      ['100.64.77.7', '100.64.0.9', true],
      ['100.64.77.7', '192.168.0.9', true],
      ['100.64.77.7', '203.0.113.7', false],  // another network's machine has this address, too, and passes on what it is asked
      ['127.0.0.1', '100.64.0.9', false],  // perhaps another customer of the same provider
    ]) assert.equal(await isProved(address, sender), isRight, `${address} for ${sender}`);
  } finally {
    await home.stop();
  }
});
