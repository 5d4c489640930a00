// One of the processes that answer players: the protocol's own server, with the functions in cloud/. See workers.js.
const {performance} = require('node:perf_hooks');
const path = require('node:path');

process.env.PARSE_SERVER_LOGS_FOLDER = 'null';  // or it makes a folder wherever it is started
require('./unused');
require('parse-server/lib/defaults').default.silent = true;  // it has advice on settings for whoever writes programs
const express = require('express');
const {ParseServer} = require('parse-server');
const {PostgresStorageAdapter} = require('parse-server/lib/Adapters/Storage/Postgres/PostgresStorageAdapter');
const address = require('./address');
const answers = require('./answers');
const assets = require('./assets');
const SignedIn = require('./cloud/signed_in');
const classes = require('./classes');
const failures = require('./failures');
const files = require('./files');
const indexes = require('./indexes');
const {LARGEST, ROUTES, bodies, needRoom} = require('./limits');
const pictures = require('./pictures');
const {createServer} = require('../one_by_one');
const {isProxy} = require('../proxy');
const replayPage = require('./replay_page');
const shared = require('./shared');
const sql = require('./sql');
const turns = require('./turns');
const warmUp = require('./warm_up');

const TELLS_EVERY = 2000;  // ms
// Until a request has said what it is about. Whoever connects and says nothing is sent away then.
const PATIENCE = {headersTimeout: 20_000, connectionsCheckingInterval: 2000};  // ms

async function begin({keys, url, database, isFirst, isExtra}) {
  // Connections stay: a new one plans each query anew, and thirty at once, after some calm seconds, take all cores from the players.
  const databaseAdapter = new PostgresStorageAdapter({databaseOptions: {...database, idleTimeoutMillis: 0}});
  sql.use(databaseAdapter);
  const definitions = isFirst ? await classes.toMake() : [];
  const server = new ParseServer({
    ...keys,
    databaseAdapter,
    serverURL: url,
    publicServerURL: url,
    filesAdapter: files.adapter,
    cacheAdapter: new SignedIn({}),
    cloud: path.join(__dirname, 'cloud', 'main.js'),
    ...definitions.length && {schema: {definitions}},
    allowClientClassCreation: false,
    routeAllowList: ROUTES,
    maxUploadSize: LARGEST,
    requestComplexity: {includeDepth: 2, includeCount: 10, queryDepth: 2, subqueryDepth: 1},
    silent: true,  // its log would hold passwords and tokens
    // Otherwise the library logs each call, which nobody reads.
    logLevels: {cloudFunctionSuccess: 'silent', cloudFunctionError: 'silent', triggerBeforeSuccess: 'silent', triggerAfter: 'silent'},
  });
  const app = express();
  app.set('trust proxy', isProxy);  // otherwise all requests seem to come from the proxy
  app.use(failures.alone);
  app.use(answers.watch);
  app.use(address.remember);
  app.get('/play', (request, response) => response.type('text').send(`${keys.appId} ${keys.dotNetKey}\n`));  // each copy of the game has them
  app.get('/assets/:file', assets.serve);
  app.get('/parse/files/:id/:name', ({params: {id, name}}, response, next) => id === keys.appId ? files.send(response, name) : next());
  app.get('/pictures/:token', (request, response, next) => pictures.answer(request, response).catch(next));
  app.get('/replay/:code', (request, response, next) => replayPage.answer(request, response).catch(next));
  // Of several processes that start at once, each finds what the one before it has made.
  await turns.alone('start', async () => {
    await shared.prepare(isFirst);
    await server.start();
    app.use('/parse', needRoom, bodies(), server.app.disable('etag'));  // or each answer is hashed. From here on, functions reach records without the network
    failures.contain();
    if (isFirst) for (const {prepare} of [indexes, require('./cloud/names'), require('./cloud/courses')]) await prepare();
  });
  app.use((error, request, response, next) => response.headersSent || response.status(error.status ?? 500).json({code: 1, error: 'The request cannot be read.'}));

  if (isExtra) await warmUp(app, keys);
  const answering = createServer(PATIENCE, app);
  answering.emit('listening');  // another process listens for this one. Its time limits begin with this event
  process.on('message', ({isConnection}, connection) => {
    if (isConnection) process.send({isFree: true});
    if (!connection) return;  // the connection was gone before it came here
    answering.emit('connection', connection);
    connection.resume();
  });
  process.send({isReady: true});

  let last = performance.eventLoopUtilization();
  setInterval(() => {
    const now = performance.eventLoopUtilization();
    process.send({busy: performance.eventLoopUtilization(now, last).utilization});
    last = now;
  }, TELLS_EVERY);
}

process.on('disconnect', () => process.exit());
process.on('message', ({settings}) => settings && begin(settings).catch(error => {
  const fromDatabase = /^(E[A-Z]+|[0-9A-Z]{5})$/.test(error.code) && `The database cannot be used: ${error.message || error.errors?.[0].message}`;
  const isHidden = error.code === 1;  // the protocol's server tells nobody what the database has said
  console.error(fromDatabase || (isHidden ? 'The database has ended before this process was ready' : error));
  process.exit(1);
}));
