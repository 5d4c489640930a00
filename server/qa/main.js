// See ./start. When the service is ready, it prints "ready", its address and the key that games need.
const {randomBytes, timingSafeEqual} = require('node:crypto');
const {once} = require('node:events');
const fs = require('node:fs');
const path = require('node:path');
const express = require('express');
const multer = require('multer');
const {Reports} = require('./reports');
const {support} = require('./support');
const {Talks} = require('./talks');

const LARGEST_FILE = 64 << 20, MOST_FILES = 100, LARGEST_TEXT = 8 << 20;

// Random, from the first start.
function keyIn(folder) {
  const file = path.join(folder, 'key');
  if (!fs.existsSync(file)) fs.writeFileSync(file, randomBytes(20).toString('hex'), {mode: 0o600});
  return fs.readFileSync(file, 'utf8').trim();
}

function needKey(key) {
  const right = Buffer.from(key);
  return (request, response, next) => {
    const given = Buffer.from(request.get('X-Api-Key') ?? '');
    if (given.length === right.length && timingSafeEqual(given, right)) return next();
    response.status(401).json({error: 'The key is wrong.'});
  };
}

async function main(where, port = 7480, host = '127.0.0.1') {
  const folder = path.resolve(where);
  fs.mkdirSync(folder, {recursive: true});
  const key = keyIn(folder);
  const talks = new Talks(path.join(folder, 'talks'));
  const reports = new Reports(path.join(folder, 'reports'), talks);
  const form = multer({storage: multer.memoryStorage(), defParamCharset: 'utf8', limits: {fileSize: LARGEST_FILE, files: MOST_FILES, fieldSize: LARGEST_TEXT}}).any();

  const app = express();
  app.use(needKey(key));
  app.post('/api/issues/ingest', form, (request, response) => response.json(reports.take(JSON.parse(request.body.metadata), request.files)));
  app.post('/api/issues/events/:id/enrich', form, (request, response) => response.json(reports.add(request.params.id, request.files)));
  app.use(support(talks));
  app.use((error, request, response, next) => {
    const status = error instanceof SyntaxError || error instanceof TypeError || error instanceof multer.MulterError ? 400 : error.status ?? 500;
    if (status === 500) console.error(error);
    response.status(status).json({error: error.message});
  });
  const listener = app.listen(Number(port), host);
  await once(listener, 'listening');
  console.log(`ready http://${host}:${listener.address().port} ${key}`);
  console.error(`Play with: GRAVELMAW_QA="http://${host}:${listener.address().port} ${key}" ./play`);
}

main(...process.argv.slice(2)).catch(error => {
  console.error(error);
  process.exit(1);
});
