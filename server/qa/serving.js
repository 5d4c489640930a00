// The service's process, which main.js keeps running. When it is ready, it prints "ready", its address and the key that
// games need.
const {randomBytes, timingSafeEqual} = require('node:crypto');
const {once} = require('node:events');
const fs = require('node:fs');
const path = require('node:path');
const express = require('express');
const multer = require('multer');
const {Devices} = require('./devices');
const {LARGEST_FILE, MOST_FILES, LARGEST_TEXT, needRoom, takeShare, takeWords, needShortName, wholeRequest, wholeForm, formTurn} = require('./limits');
const {links} = require('./links');
const {plain} = require('./names');
const {isReady} = require('../keep');
const {createServer} = require('../one_by_one');
const {tellClient} = require('../proxy');
const {Reports} = require('./reports');
const {Sessions} = require('./sessions');
const {support} = require('./support');
const {Talks} = require('./talks');
const {parse} = require('../whole_body');

// The key that games need. It is created at the first start.
function keyIn(folder) {
  const file = path.join(folder, 'key');
  if (!fs.existsSync(file)) fs.writeFileSync(file, randomBytes(20).toString('hex'), {mode: 0o600});
  return fs.readFileSync(file, 'utf8').trim();
}

function isSame(given, key) {
  const [left, right] = [Buffer.from(String(given ?? '')), Buffer.from(key)];
  return left.length === right.length && timingSafeEqual(left, right);
}

const needKey = key => (request, response, next) =>
  isSame(request.get('X-Api-Key'), key) ? next() : response.status(401).json({error: 'The key is wrong.'});

// Questions to games need another key, which no game contains. It is new at each start, and ./ask reads it from a file.
function openQuestions(app, folder, devices, sessions) {
  const key = randomBytes(20).toString('hex');
  const routes = express.Router();
  routes.use(needKey(key), express.text({type: () => true, limit: LARGEST_TEXT}));
  routes.get('/', (request, response) => response.json(devices().list().map(game => ({seat: sessions.seatOf(game.id), ...game}))));
  routes.post('/seats', (request, response) => {
    const lines = sessions.begin(String(request.body).split(/\s+/).filter(Boolean)).map(({seat, word}) => `${seat} ${word}\n`);
    response.type('text/plain').send(lines.join(''));
  });
  const deviceOf = ({params: {id}}) => sessions.deviceAt(id) ?? id;
  routes.get('/:id', (request, response) => response.status(devices().has(deviceOf(request)) ? 200 : 404).json({}));
  // Headers arrive as Latin-1, but names can have other letters.
  const text = header => Buffer.from(header ?? '', 'latin1').toString();
  routes.all('/:id/ask/{*path}', async (request, response) => {
    const path = request.originalUrl.replace(/^\/api\/devices\/[^/]*\/ask/, ''), game = deviceOf(request);
    if (!devices().has(game)) return response.status(404).json({error: 'No such game is here.'});
    const visitor = {who: text(request.get('X-Who')), why: text(request.get('X-Why')), urgency: text(request.get('X-Urgency'))};
    const answer = await devices().ask(game, request.method, path, typeof request.body === 'string' ? request.body : '', visitor);
    if (!answer) return response.status(504).json({error: 'This game gives no answer.'});
    response.status(answer.status).type(answer.contentType).send(answer.isBase64 ? Buffer.from(answer.body, 'base64') : String(answer.body));
  });
  app.use('/api/devices', routes);
  return url => fs.writeFileSync(path.join(folder, 'ask.curl'), `# ${url}\nheader = "X-Api-Key: ${key}"\nsilent\n`, {mode: 0o600});
}

// Reads a file that the operator has written, if there is one; see README.md. Each mistake in it is reported only once.
// Until it is fixed, games keep their last settings.
const mistakes = new Map();
function ownIn(folder, name) {
  const file = path.join(folder, name);
  if (!fs.existsSync(file)) return undefined;
  const text = fs.readFileSync(file, 'utf8');
  try {
    return JSON.parse(text);
  } catch ({message}) {
    if (mistakes.get(file) !== text) console.error(`${file} can't be read: ${message}`);
    mistakes.set(file, text);
    throw Object.assign(new Error(`The service can't read its ${name}: ${message}`), {status: 503});
  }
}

async function main(where, port, host = '127.0.0.1') {
  const folder = path.resolve(where);
  fs.mkdirSync(folder, {recursive: true});
  const key = keyIn(folder);
  const talks = new Talks(path.join(folder, 'talks'));
  talks.heads('wish');  // reads all talks now, since that takes seconds when there are many
  const reports = new Reports(path.join(folder, 'reports'), talks);
  const readForm = parse(multer({storage: multer.memoryStorage(), defParamCharset: 'utf8', limits: {fileSize: LARGEST_FILE, files: MOST_FILES, fieldSize: LARGEST_TEXT}}).any());
  const form = [wholeRequest, wholeForm(folder), formTurn, (request, response, next) => readForm(request.whole, request, response, next)];

  const app = express();
  app.use(tellClient);
  let devices;
  const sessions = new Sessions();
  const own = () => ownIn(folder, 'config.json') ?? {};
  app.get('/api/devices/ice-servers', needKey(key), (request, response) => response.json({iceServers: own().iceServers ?? []}));
  const tell = openQuestions(app, folder, () => devices, sessions);
  app.use(links(talks, needKey(key)));
  app.use(needKey(key), needShortName);
  app.get('/api/v1/config', (request, response) => {
    const {iceServers, ...config} = own();  // left out, since these servers have passwords that only live pictures need
    response.json(config);
  });
  // Counts the bytes of everything that is stored as it arrives. Reports are counted after they are unpacked, and other forms when
  // they have come.
  const count = (request, response, next) => {
    takeShare(folder, request.ip, Number(request.get('Content-Length')));
    next();
  };
  const countBody = (request, response, next) => request.method !== 'POST' || request.is('multipart') ? next() : wholeRequest(request, response, error => error ? next(error) : count(request, response, next));
  app.post('/api/v1/scripts/result', countBody, express.json({limit: '1mb'}), (request, response) => {
    const scripts = path.join(folder, 'scripts'), at = new Date().toISOString(), device = String(request.get('X-Device-Id'));
    fs.mkdirSync(scripts, {recursive: true});
    fs.appendFileSync(path.join(scripts, `${plain(request.body.name || request.body.id, 60) || 'script'}.jsonl`), JSON.stringify({at, device, ...request.body}) + '\n');
    response.json({});
  });
  // Stores who played with whom, so that all reports of one match can be found.
  app.post('/api/v1/analytics/events', express.json({limit: '100kb'}), (request, response) => {
    const at = new Date().toISOString(), joined = [].concat(request.body?.events ?? []).filter(event => event?.name === 'linked_session.join');
    const lines = joined.map(({deviceId, sessionId, properties}) => JSON.stringify({at, deviceId, sessionId, ...properties}) + '\n').join('');
    takeShare(folder, request.ip, lines.length);
    fs.appendFileSync(path.join(folder, 'matches.jsonl'), lines);
    response.json({});
  });
  app.get('/api/v1/chat/hours', (request, response) => response.json(ownIn(folder, 'hours.json') ?? {enabled: true}));
  app.post('/api/v1/control-sessions/join', express.json(), (request, response) => response.json(sessions.join(request.body.join_token, request.get('X-Device-Id'))));
  app.post('/api/issues/ingest', form, async (request, response) => response.json(await reports.take(JSON.parse(request.body.metadata), request.files, request.ip)));
  app.post('/api/issues/events/:id/enrich', form, async (request, response) => response.json(await reports.add(request.params.id, request.files, request.ip)));
  const countWords = (request, response, next) => {
    if (request.method === 'POST') talks.needRoom(), takeWords(request.ip, request.is('multipart') ? 0 : Number(request.get('Content-Length')));
    next();
  };
  app.use(countBody, countWords, support(talks, [...form, count], () => needRoom(folder), ownIn(folder, 'tags.json')));
  app.use((error, request, response, next) => {
    const status = error instanceof SyntaxError || error instanceof TypeError || error instanceof multer.MulterError ? 400 : error.status ?? 500;
    if (status === 500) console.error(error);
    response.status(status).json({error: error.message});
  });
  const listener = createServer({}, app).listen(Number(port), host);
  devices = new Devices(listener, given => isSame(given, key));
  await once(listener, 'listening');
  isReady(listener.address().port);
  tell(`http://${host}:${listener.address().port}`);
  console.log(`ready http://${host}:${listener.address().port} ${key}`);
  for (const name of ['config.json', 'hours.json']) try { ownIn(folder, name); } catch { /* it has told them */ }
  console.error(`Play with: GRAVELMAW_QA="http://${host}:${listener.address().port} ${key}" ./play`);
}

main(...process.argv.slice(2)).catch(error => {
  if (!error.status) console.error(error);
  process.exit(1);
});
