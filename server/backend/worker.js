// A process that answers players. It runs the protocol's server with the functions in cloud/. See workers.js.
const {performance} = require('node:perf_hooks');
const path = require('node:path');

process.env.PARSE_SERVER_LOGS_FOLDER = 'null';  // otherwise the library creates a folder for logs wherever it is started
require('./unused');
require('parse-server/lib/defaults').default.silent = true;  // otherwise the library prints advice about settings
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
const {serveAccepted} = require('../one_by_one');
const {tellClient} = require('../proxy');
const replayPage = require('./replay_page');
const shared = require('./shared');
const sql = require('./sql');
const turns = require('./turns');
const warmUp = require('./warm_up');

const TELLS_EVERY = 2000;  // ms between two reports of how busy this process is
// Connections that don't send a request's headers within this time are closed.
const PATIENCE = {headersTimeout: 20_000, connectionsCheckingInterval: 2000};  // ms

async function begin({keys, pem, url, database, isFirst, isExtra}) {
  // Connections are never closed: new ones must plan each query again, and if thirty open at once after a quiet time, they
  // slow down all players.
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
  app.use(failures.alone);
  app.use(tellClient);
  app.use(answers.watch);
  app.use(address.remember);
  // The keys are no secret, since each copy of the game has them.
  app.get('/play', (request, response) => response.type('text').send(`${keys.appId} ${keys.dotNetKey}\n`));
  app.get('/assets/:file', assets.serve);
  app.get('/parse/files/:id/:name', ({params: {id, name}}, response, next) => id === keys.appId ? files.send(response, name) : next());
  app.get('/pictures/:token', (request, response, next) => pictures.answer(request, response).catch(next));
  app.get('/replay/:code', (request, response, next) => replayPage.answer(request, response).catch(next));
  // Only one process starts at a time, so each finds what the one before it has created.
  await turns.alone('start', async () => {
    await shared.prepare(isFirst);
    await server.start();
    // Without "etag", since each answer would be hashed. From here on, functions can use records without the network.
    app.use('/parse', needRoom, bodies(), server.app.disable('etag'));
    failures.contain();
    if (isFirst) for (const {prepare} of [indexes, require('./cloud/names'), require('./cloud/courses')]) await prepare();
  });
  app.use((error, request, response, next) => response.headersSent || response.status(error.status ?? 500).json({code: 1, error: 'The request cannot be read.'}));

  if (isExtra) await warmUp(app, keys);
  const serve = serveAccepted(PATIENCE, app, pem);  // no port is opened: workers.js passes connections to this process
  process.on('message', ({isConnection}, connection) => {
    if (isConnection) process.send({isFree: true});
    if (!connection) return;  // the client had gone before the connection arrived here
    serve(connection);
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
  const isHidden = error.code === 1;  // the protocol's server hides the database's error message
  console.error(fromDatabase || (isHidden ? 'The database has ended before this process was ready' : error));
  process.exit(1);
}));
