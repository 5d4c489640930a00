// Small pictures from polygons, and the PNG files of them. Places go from 0 to 1, y down.
const zlib = require('node:zlib');

// Pixels on each side of a frame; samples on each side of a pixel; pixels of the white edge, which makes it look like a
// sticker
const SIDE = 144, FINE = 3, RIM = 4;

const NEAR = [];  // the offsets of pixels near enough to a shape to be in its white edge, each with the edge's opacity there
for (let y = -RIM; y <= RIM; y++) for (let x = -RIM; x <= RIM; x++) NEAR.push([x, y, Math.min(1, Math.max(0, RIM + 0.5 - Math.hypot(x, y)))]);

const colourOf = hex => [1, 3, 5].map(at => parseInt(hex.slice(at, at + 2), 16));

// Draws shapes, each {points, fill}, later ones over earlier ones. Gives red, green, blue and opacity for each pixel.
function frameOf(shapes) {
  // For each sample, the number of the shape that is seen there, from 1
  const size = SIDE * FINE, fine = new Uint8Array(size * size);
  shapes.forEach(({points}, index) => {
    for (let y = 0; y < size; y++) {
      const at = (y + 0.5) / size, crossings = [];
      points.forEach(([x1, y1], i) => {
        const [x2, y2] = points[(i + 1) % points.length];
        if ((y1 <= at) !== (y2 <= at)) crossings.push(x1 + (at - y1) / (y2 - y1) * (x2 - x1));
      });
      crossings.sort((a, b) => a - b);
      for (let i = 0; i + 1 < crossings.length; i += 2)
        fine.fill(index + 1, y * size + Math.max(0, Math.round(crossings[i] * size)), y * size + Math.min(size, Math.max(0, Math.round(crossings[i + 1] * size))));
    }
  });
  const colours = shapes.map(({fill}) => colourOf(fill)), pixels = new Float32Array(SIDE * SIDE * 4);
  for (let y = 0; y < size; y++) for (let x = 0; x < size; x++) {
    const shape = fine[y * size + x], to = (Math.floor(y / FINE) * SIDE + Math.floor(x / FINE)) * 4;
    if (!shape) continue;
    for (let k = 0; k < 3; k++) pixels[to + k] += colours[shape - 1][k] / FINE ** 2;
    pixels[to + 3] += 1 / FINE ** 2;
  }
  return withRim(pixels);
}

// Only pixels at the shape's border can colour pixels outside of it.
function withRim(pixels) {
  const rim = new Float32Array(SIDE * SIDE), result = Buffer.alloc(SIDE * SIDE * 4), opacity = (x, y) => x >= 0 && y >= 0 && x < SIDE && y < SIDE ? pixels[(y * SIDE + x) * 4 + 3] : 0;
  for (let y = 0; y < SIDE; y++) for (let x = 0; x < SIDE; x++) {
    const own = opacity(x, y);
    if (!own || opacity(x - 1, y) + opacity(x + 1, y) + opacity(x, y - 1) + opacity(x, y + 1) > 3.99) continue;
    for (const [dx, dy, share] of NEAR) {
      const at = (y + dy) * SIDE + x + dx;
      if (x + dx >= 0 && x + dx < SIDE && y + dy >= 0 && y + dy < SIDE && rim[at] < share * own) rim[at] = share * own;
    }
  }
  for (let at = 0; at < result.length; at += 4) {
    const white = (1 - pixels[at + 3]) * rim[at / 4], all = pixels[at + 3] + white;
    for (let k = 0; k < 3 && all; k++) result[at + k] = Math.round((pixels[at + k] + 255 * white) / all);
    result[at + 3] = Math.round(255 * all);
  }
  return result;
}

function chunk(name, data) {
  const body = Buffer.concat([Buffer.from(name), data]), length = Buffer.alloc(4), sum = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  let crc = ~0;
  for (const byte of body) { crc ^= byte; for (let bit = 0; bit < 8; bit++) crc = crc >>> 1 ^ (crc & 1 && 0xEDB88320); }
  sum.writeUInt32BE(~crc >>> 0);
  return Buffer.concat([length, body, sum]);
}

// All frames in one picture, row after row.
function sheetOf(frames) {
  const cols = Math.ceil(Math.sqrt(frames.length)), rows = Math.ceil(frames.length / cols), width = cols * SIDE, stride = width * 4 + 1;
  const lines = Buffer.alloc(rows * SIDE * stride), head = Buffer.alloc(13);
  frames.map(frameOf).forEach((pixels, i) => {
    for (let y = 0; y < SIDE; y++)
      pixels.copy(lines, (Math.floor(i / cols) * SIDE + y) * stride + 1 + i % cols * SIDE * 4, y * SIDE * 4, (y + 1) * SIDE * 4);
  });
  head.writeUInt32BE(width), head.writeUInt32BE(rows * SIDE, 4), head.set([8, 6, 0, 0, 0], 8);
  const png = Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), chunk('IHDR', head), chunk('IDAT', zlib.deflateSync(lines)), chunk('IEND', Buffer.alloc(0))]);
  return {png, cols, rows};
}

module.exports = {sheetOf};
