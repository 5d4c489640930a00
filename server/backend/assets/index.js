// The stickers and sounds for replays that this server offers itself. Their files are made at the first request, and kept in
// memory.
const {sheetOf} = require('./draw');
const stickers = require('./stickers');
const sounds = require('./sounds');
const {waveOf} = require('./waves');

const FPS = 12;
const framesOf = ({frames, draw}) => Array.from({length: frames}, (_, i) => draw(i / frames));
const gridOf = frames => { const cols = Math.ceil(Math.sqrt(frames)); return {frames, cols, rows: Math.ceil(frames / cols)}; };

const makers = new Map([
  ...stickers.map(one => [`${one.id}.png`, () => sheetOf(framesOf(one)).png]),
  ...stickers.map(one => [`${one.id}_still.png`, () => sheetOf([one.draw(0.1)]).png]),
  ...sounds.map(one => [`${one.id}.wav`, () => waveOf(one)]),
]);
const made = new Map();

const list = where => [
  ...stickers.map(({id, category, name, frames}) => ({
    id, kind: 'sticker', category, name, nameKey: `replay_asset_${id}`, url: `${where}/${id}.png`, thumbUrl: `${where}/${id}_still.png`, ...gridOf(frames), fps: FPS,
  })),
  ...sounds.map(({id, category, name, length}) => ({id, kind: 'sound', category, name, nameKey: `replay_asset_${id}`, url: `${where}/${id}.wav`, length})),
];

function serve(request, response) {
  const file = request.params.file, make = makers.get(file);
  if (!make) return response.sendStatus(404);
  if (!made.has(file)) made.set(file, make());
  response.type(file.slice(file.lastIndexOf('.'))).set('Cache-Control', 'public, max-age=86400').send(made.get(file));
}

module.exports = {list, serve};
