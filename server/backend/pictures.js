// Has pictures made, and offers each at an address that answers when the picture is ready. By default our own painter makes
// them. With GRAVELMAW_PICTURE_MODEL="address key [model]", a model with the usual interface makes them, and the painter
// puts its picture on the truck.
const {spawn} = require('node:child_process');
const {randomBytes} = require('node:crypto');
const fs = require('node:fs');
const fsp = require('node:fs/promises');
const os = require('node:os');
const path = require('node:path');
const {setTimeout: sleep} = require('node:timers/promises');
const {ours} = require('./address');
const {Tries} = require('./cloud/tries');
const {PLAYERS} = require('./senders');
const files = require('./files');
const {PictureQueue} = require('./picture_queue');
const {readAll} = require('./replies');
const {Shared} = require('./shared');
const {inPlace} = require('./turns');

const PAINTER = process.env.GRAVELMAW_PAINTER ?? path.join(__dirname, '../../build/release/painter');
const AT_ONCE = Math.max(1, Math.min(3, os.cpus().length >> 1));
const PAINTS_FOR = 120 * 1000, HOLDS_FOR = 100 * 1000, KEEPS_FOR = 10 * 60 * 1000;
const ASKS_EVERY = 200;
const LARGEST = 32 << 20;  // bytes of a model's picture

// A model's pictures cost money, so their number is limited for each day. After that, the painter works without the model.
// Accounts are free, so each address has a limit as well. Otherwise a few accounts of one person could use up all of them.
const DAY = 24 * 3600 * 1000;
const fromModel = new Tries('model', 2000, DAY), byAddress = new Tries('model by address', 50 * PLAYERS, DAY);

const isOffline = () => !fs.existsSync(PAINTER);

// ---- The queue. Each process has its own, and all processes on a machine share the number of painters that may run at once

let running = 0;
const queue = new PictureQueue();

function letNextIn() {
  if (running >= AT_ONCE || queue.isEmpty) return;
  running++;
  queue.beginNext();
}

// `bytes`: what waits in memory with this order.
async function inQueue(payer, bytes, work) {
  await new Promise((resolve, reject) => {
    queue.add(payer, bytes, resolve, () => reject(new Error('Too many pictures are ordered from there. Please try again later.')));
    letNextIn();
  });
  try {
    return await inPlace(`painter ${os.hostname()}`, AT_ONCE, work);
  } finally {
    running--;
    letNextIn();
  }
}

// Runs the painter. If it crashes, it is started again, once.
function paint(job, isSecond = false) {
  // The painter reads pictures from strangers, so it doesn't get our keys.
  const {GRAVELMAW_PICTURE_MODEL, GRAVELMAW_LANGUAGE_MODEL, ...env} = process.env;
  return new Promise((resolve, reject) => {
    const painter = spawn(PAINTER, {env, stdio: ['pipe', 'ignore', 'pipe'], timeout: PAINTS_FOR, killSignal: 'SIGKILL'});
    let said = '';
    painter.stderr.on('data', text => { said = (said + text).slice(-2000); });
    painter.on('error', reject);
    painter.on('close', (code, signal) => code === 0 ? resolve() : signal && !painter.killed && !isSecond ? resolve(paint(job, true)) : reject(new Error(code === 1 && said.trim().split('\n').pop() || 'The picture could not be painted.')));
    painter.stdin.on('error', () => {});
    painter.stdin.end(JSON.stringify(job));
  });
}

// ---- Pictures from a model

async function askModel(prompt, file, address) {
  fromModel.add('');
  byAddress.add(address);
  const [url, key, model] = process.env.GRAVELMAW_PICTURE_MODEL.split(' ');
  const reply = await fetch(url, {
    method: 'POST', headers: {'Content-Type': 'application/json', Authorization: `Bearer ${key}`}, signal: AbortSignal.timeout(PAINTS_FOR),
    body: JSON.stringify({...(model && {model}), prompt, n: 1, size: '1024x1024', response_format: 'b64_json'}),
  });
  if (!reply.ok) throw new Error('The picture model has refused this.');
  const picture = Buffer.from(JSON.parse(await readAll(reply, 2 * LARGEST))?.data?.[0]?.b64_json ?? '', 'base64');
  if (!picture.length || picture.length > LARGEST) throw new Error('The picture model gave no picture.');
  await fsp.writeFile(file, picture);
}

// ---- Jobs

let lastSeconds = 6;
const onTheirWay = new Shared('pictures on their way', 30 * 1000), made = new Shared('pictures', KEEPS_FOR);  // by token; the latter: {status, file, text}
// The answer for a picture whose process has ended before it was ready.
const LOST = {status: 422, text: 'The server has started again meanwhile. Please try once more.'};

// The model isn't asked for textures and signs, which the painter makes alone, for changes of a picture, or if the player
// has sent an example.
const asksModel = ({kind, from, reference}, address) =>
  process.env.GRAVELMAW_PICTURE_MODEL && kind !== 'texture' && kind !== 'sign' && !from && !reference && !fromModel.isOver('') && !byAddress.isOver(address);

// Makes the picture, and passes the files to `keep`, which stores them. Returns what `keep` returns: the file for the game.
// `example`: the bytes of a picture that the player has sent.
async function make(order, example, keep, address) {
  const job = {...order}, isModels = !example && asksModel(job, address);
  const into = await fsp.mkdtemp(path.join(os.tmpdir(), 'picture-'));
  try {
    const begin = Date.now();
    if (example) await fsp.writeFile(job.reference = path.join(into, 'example'), example);
    else if (isModels) await askModel(`${job.prompt} ${job.style ?? ''}`.trim(), job.reference = path.join(into, 'model'), address);
    await paint({...job, into});
    const read = name => fsp.readFile(path.join(into, name));
    const unknown = isModels ? [] : String(await read('unknown.txt').catch(() => '')).split('\n').filter(Boolean);
    const result = {png: await read('result.png'), ktx2: await read('result.ktx2'), thumb: await read('thumb.jpg'), unknown};
    lastSeconds = Math.ceil((Date.now() - begin) / 1000) + 1;
    return await keep(result);
  } finally {
    await fsp.rm(into, {recursive: true, force: true});
  }
}

const addressOf = token => `${ours()}/pictures/${token}`;
const makeNow = (job, example, keep, payer) => inQueue(payer, JSON.stringify(job).length + (example?.length ?? 0), () => make(job, example, keep, payer.address));

// An address that answers at once, for a picture that is ready already.
async function ready() {
  const token = randomBytes(20).toString('hex');
  await made.set(token, {status: 200, text: ''});
  return addressOf(token);
}

// Starts making a picture. Its address answers when it is ready.
async function order(job, example, keep, payer) {
  const token = randomBytes(20).toString('hex'), seconds = lastSeconds * (1 + Math.floor((running + queue.ahead(payer)) / AT_ONCE));
  await made.set(token, LOST);  // stays there until the picture is ready, in case this process ends before
  const arrive = await onTheirWay.hold(token);
  const done = makeNow(job, example, keep, payer).then(file => ({status: 200, file: file.name()}), error => ({status: 422, text: error.message}));
  done.then(result => made.set(token, result)).catch(() => {}).then(arrive);
  return {done, ktx2WaitUrl: addressOf(token), estimatedSeconds: seconds};
}

// Waits until the picture is ready. Another process may be making it.
async function resultOf(token) {
  for (const until = Date.now() + HOLDS_FOR; Date.now() < until; await sleep(ASKS_EVERY))
    if (!await onTheirWay.get(token)) return await made.get(token) ?? {status: 404, text: ''};
  return {status: 504, text: ''};
}

async function answer(request, response) {
  const {status, file, text} = await resultOf(request.params.token);
  if (file) files.send(response.type('image/ktx2'), file);
  else response.status(status).type(status === 200 ? 'image/ktx2' : 'text/plain').send(text);
}

module.exports = {isOffline, make, makeNow, order, ready, answer};
