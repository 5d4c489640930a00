// The program behind the command watch. A browser can't send the service's key, so this program adds it to the browser's
// requests. It only accepts requests with the secret address that it prints, and only those that the page needs.
const {randomBytes} = require('node:crypto');
const fs = require('node:fs');
const http = require('node:http');

const NEEDED = {'': '/live-page', 'webrtc-offer': '/webrtc-offer', 'webrtc-ice': '/webrtc-ice', 'webrtc-stop': '/webrtc-stop',
  'input/pointer': '/input/pointer', 'input/key': '/input/key'};
const LONGEST = 1 << 20;

const [folder, game] = process.argv.slice(2);
const [, service, key] = fs.readFileSync(`${folder}/ask.curl`, 'utf8').match(/^# (\S+)\nheader = "X-Api-Key: (\w+)"/);
const secret = randomBytes(16).toString('hex');

async function bodyOf(request) {
  let text = '';
  for await (const part of request) if ((text += part).length > LONGEST) throw new RangeError('Too long');
  return text;
}

const ask = (path, options) => fetch(`${service}/api/devices/${encodeURIComponent(game)}/ask${path}`, {...options, headers: {
  'X-Api-Key': key, 'X-Who': latin(process.env.GRAVELMAW_TEAM_NAME), 'X-Why': latin(process.env.GRAVELMAW_WHY)}});
const latin = text => Buffer.from(text ?? '').toString('latin1');
const ASKED = '<!doctype html><meta charset=utf-8><meta http-equiv=refresh content=1><title>Gravelmaw, live</title>The player is being asked ...';

const server = http.createServer(async (request, response) => {
  const path = NEEDED[request.url.slice(secret.length + 2)];
  if (!request.url.startsWith(`/${secret}/`) || path === undefined) return response.writeHead(404).end();
  try {
    const body = request.method === 'POST' ? await bodyOf(request) : undefined;
    const answer = await ask(path, {method: request.method, body});
    if (answer.status === 202) return response.writeHead(200, {'Content-Type': 'text/html'}).end(ASKED);
    response.writeHead(answer.status, {'Content-Type': answer.headers.get('Content-Type') ?? 'text/plain', 'Referrer-Policy': 'no-referrer'});
    response.end(await answer.text());
  } catch (error) {
    response.writeHead(502).end(JSON.stringify({error: error.message}));
  }
});

async function main() {
  if ((await fetch(`${service}/api/devices/${encodeURIComponent(game)}`, {headers: {'X-Api-Key': key}})).status === 404) throw new Error(`No game of the name ${game} is here. server/qa/ask ${folder} says which are.`);
  server.listen(0, '127.0.0.1', () => console.log(`http://127.0.0.1:${server.address().port}/${secret}/`));
}
main().catch(error => {
  console.error(error.message);
  process.exit(1);
});
