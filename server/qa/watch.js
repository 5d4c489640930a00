// See ./watch. A browser can't send the service's key along, so this program stands between them: only the address that it
// prints is let through, and only to what the page needs.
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

const server = http.createServer(async (request, response) => {
  const path = NEEDED[request.url.slice(secret.length + 2)];
  if (!request.url.startsWith(`/${secret}/`) || path === undefined) return response.writeHead(404).end();
  try {
    const body = request.method === 'POST' ? await bodyOf(request) : undefined;
    const answer = await fetch(`${service}/api/devices/${encodeURIComponent(game)}/ask${path}`, {method: request.method, body, headers: {'X-Api-Key': key}});
    response.writeHead(answer.status, {'Content-Type': answer.headers.get('Content-Type') ?? 'text/plain', 'Referrer-Policy': 'no-referrer'});
    response.end(await answer.text());
  } catch (error) {
    response.writeHead(502).end(JSON.stringify({error: error.message}));
  }
});
server.listen(0, '127.0.0.1', () => console.log(`http://127.0.0.1:${server.address().port}/${secret}/`));
