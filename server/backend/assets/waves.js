// What sounds are put together from: the air's pressure at a time in seconds. Noise is the same at each start.
const RATE = 22050, TURN = 2 * Math.PI;

const tone = (hertz, t) => Math.sin(TURN * hertz * t);
const square = (hertz, t) => Math.sign(tone(hertz, t)) * 0.6;
const noise = t => { const x = Math.sin(Math.floor(t * RATE) * 12.9898) * 43758.5453; return 2 * (x - Math.floor(x)) - 1; };
const hit = (t, at, fade) => t < at ? 0 : Math.exp((at - t) / fade);

function waveOf({length, at}) {
  const count = Math.round(length * RATE), file = Buffer.alloc(44 + 2 * count);
  file.write('RIFF'), file.writeUInt32LE(36 + 2 * count, 4), file.write('WAVEfmt ', 8), file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20), file.writeUInt16LE(1, 22), file.writeUInt32LE(RATE, 24), file.writeUInt32LE(2 * RATE, 28);
  file.writeUInt16LE(2, 32), file.writeUInt16LE(16, 34), file.write('data', 36), file.writeUInt32LE(2 * count, 40);
  for (let i = 0; i < count; i++) file.writeInt16LE(Math.round(32000 * Math.max(-1, Math.min(1, at(i / RATE)))), 44 + 2 * i);
  return file;
}

module.exports = {RATE, TURN, tone, square, noise, hit, waveOf};
