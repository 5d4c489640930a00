// See ./start. When the backend is ready, it prints "ready", its address, its id and the clients' key.
const {randomBytes} = require('node:crypto');
const {once} = require('node:events');
const fs = require('node:fs');
const path = require('node:path');

process.env.PARSE_SERVER_LOGS_FOLDER = 'null';  // or it makes a folder wherever it is started
const express = require('express');
const {ParseServer} = require('parse-server');
const assets = require('./assets');
const {startDatabase, writeAll} = require('./database');
const files = require('./files');
const freshCopy = require('./fresh_copy');
const {LARGEST, bodies, needRoom} = require('./limits');
const pictures = require('./pictures');
const replayPage = require('./replay_page');
const schema = require('./schema');

// All that the game asks for. The master key opens the rest.
const ROUTES = ['users(/\\w+)?', 'logout', 'functions/\\w+', 'files/.+', `classes/(${schema.open.join('|')})(/\\w+)?`];

// Random, from the first start.
function keysIn(folder) {
  const file = path.join(folder, 'keys.json');
  const fresh = () => randomBytes(20).toString('hex');
  if (!fs.existsSync(file)) fs.writeFileSync(file, JSON.stringify({appId: fresh(), dotNetKey: fresh(), masterKey: fresh()}), {mode: 0o600});
  return JSON.parse(fs.readFileSync(file));
}

async function main(where, port = 1337, host = '127.0.0.1') {
  const folder = path.resolve(where);
  fs.mkdirSync(folder, {recursive: true});
  process.chdir(folder);  // uploads go to "files" there
  freshCopy.take(folder);
  const keys = keysIn(folder);
  const databaseOptions = await startDatabase(path.join(folder, 'database'));

  const app = express();
  const listener = app.listen(Number(port), host);
  await once(listener, 'listening');
  const url = `http://${host}:${listener.address().port}/parse`;
  const server = new ParseServer({
    ...keys,
    databaseURI: 'postgres://backend@localhost/postgres',
    databaseOptions,
    serverURL: url,
    publicServerURL: url,
    filesAdapter: files.adapter,
    cloud: path.join(__dirname, 'cloud', 'main.js'),
    schema: {definitions: schema.definitions()},
    allowClientClassCreation: false,
    routeAllowList: ROUTES,
    maxUploadSize: LARGEST,
    requestComplexity: {includeDepth: 2, includeCount: 10, queryDepth: 2, subqueryDepth: 1},
    silent: true,  // its log would hold passwords and tokens
  });
  await server.start();
  app.get('/play', (request, response) => response.type('text').send(`${keys.appId} ${keys.dotNetKey}\n`));  // each copy of the game has them
  app.get('/assets/:file', assets.serve);
  app.get('/pictures/:token', (request, response, next) => pictures.answer(request, response).catch(next));
  app.get('/replay/:code', (request, response, next) => replayPage.answer(request, response).catch(next));
  app.use('/parse', needRoom, bodies(), server.app);
  app.use((error, request, response, next) => response.headersSent || response.status(error.status ?? 500).json({code: 1, error: 'The request cannot be read.'}));
  await require('./cloud/courses').prepare();
  freshCopy.leave(folder, () => writeAll(path.join(folder, 'database')));
  fs.writeFileSync(path.join(folder, 'address'), url);  // for the operator's commands
  console.log('ready', url, keys.appId, keys.dotNetKey);
}

main(...process.argv.slice(2)).catch(error => {
  console.error(error);
  process.exit(1);
});
