// The page that a browser shows at the address of a shared replay: what the replay is, and how to watch it in the game.
const escape = text => String(text).replace(/[&<>"']/g, sign => `&#${sign.charCodeAt()};`);

const STYLE = `
  body { margin: 0; min-height: 100vh; display: flex; align-items: center; justify-content: center; background: #17120f; color: #fff6e6; font: 18px/1.5 system-ui, sans-serif }
  main { max-width: 640px; margin: 24px; padding: 28px; border-radius: 10px; background: #2e2621 }
  img { width: 100%; border-radius: 6px; display: block }
  h1 { margin: 18px 0 4px; font-size: 34px; line-height: 1.15; text-transform: uppercase }
  p { margin: 6px 0; color: #b9a68e } b { color: #fff6e6 }
  .code { margin: 18px 0; padding: 10px; border-radius: 6px; background: #17120f; color: #ffc53d; font: 700 38px monospace; letter-spacing: 6px; text-align: center; user-select: all }`;

function page(title, body, head = '') {
  return `<!DOCTYPE html>
<html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escape(title)} - Gravelmaw</title>${head}<style>${STYLE}</style></head><body><main>${body}</main></body></html>
`;
}

const minutes = seconds => `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;

function show(replay) {
  const title = replay.get('levelName') || 'A run', owner = replay.get('user')?.get('username'), code = replay.get('code');
  const facts = [replay.get('gameMode'), replay.get('durationSec') > 0 && minutes(replay.get('durationSec')),
                 replay.get('score') > 0 && `${replay.get('score').toLocaleString('en')} points`].filter(Boolean).join(' · ');
  const picture = replay.get('thumbnail')?.url();
  return page(title, `
${picture ? `<img src="${escape(new URL(picture).pathname)}" alt="">` : ''}
<h1>${escape(title)}</h1>
<p>${owner ? `Driven by <b>${escape(owner)}</b>` : ''} ${escape(facts)}</p>
<div class="code">${escape(code)}</div>
<p>To watch it, start <b>Gravelmaw</b>, choose <b>PLAY</b>, then <b>REPLAYS</b>, and enter this code there.</p>`,
  `<meta property="og:title" content="${escape(title)}">${picture ? `<meta property="og:image" content="${escape(picture)}">` : ''}`);
}

async function answer(request, response) {
  const {byCode} = require('./cloud/replays');  // required only here, since it can't be loaded before the server runs
  const {code} = request.params, replay = /^\w{1,20}$/.test(code) ? await byCode(code) : undefined;
  response.set({'Content-Security-Policy': "default-src 'none'; img-src 'self'; style-src 'unsafe-inline'", 'X-Content-Type-Options': 'nosniff'});
  response.status(replay ? 200 : 404).type('html').send(replay ? show(replay)
    : page('No such replay', '<h1>No such replay</h1><p>Check the code. A replay is shown around for 30 days.</p>'));
}

module.exports = {answer};
