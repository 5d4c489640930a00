// The stickers: for each, what it shows at a moment of its animation, from 0 to 1. It ends as it begins.
const TURN = 2 * Math.PI;
const wave = t => Math.sin(TURN * t);

const moved = (points, {x = 0, y = 0, scale = 1, turn = 0}) => points.map(([px, py]) => {
  const dx = (px - 0.5) * scale, dy = (py - 0.5) * scale, c = Math.cos(turn), s = Math.sin(turn);
  return [0.5 + x + dx * c - dy * s, 0.5 + y + dx * s + dy * c];
});
const ring = (count, radius, x = 0.5, y = 0.5) => Array.from({length: count}, (_, i) => {
  const r = typeof radius === 'function' ? radius(i) : radius;
  return [x + r * Math.sin(TURN * i / count), y - r * Math.cos(TURN * i / count)];
});
const star = (spikes, outer, inner, x, y) => ring(2 * spikes, i => i % 2 ? inner : outer, x, y);
const box = (x, y, width, height) => [[x, y], [x + width, y], [x + width, y + height], [x, y + height]];
const all = (shapes, how) => shapes.map(([fill, points]) => ({fill, points: how ? moved(points, how) : points}));

const DARK = '#17120F', GOLD = '#FFC53D', ORANGE = '#F0803A', RED = '#E0331E', CREAM = '#FFF3DC', BLUE = '#5AB4F0', GREEN = '#6CC04A';

const flame = (height, wobble) => [[0.5 + wobble, 0.5 - height], [0.62 + wobble / 2, 0.42], [0.74, 0.3 + wobble], [0.8, 0.62], [0.7, 0.84], [0.5, 0.92], [0.3, 0.84], [0.2, 0.62], [0.28, 0.4 - wobble], [0.4 + wobble / 2, 0.46]];

module.exports = [
  {id: 'boom', category: 'crash', name: 'Boom', frames: 10, draw: t => all([
    [RED, star(11, 0.46, 0.3)], [ORANGE, star(11, 0.37, 0.24)], [GOLD, star(9, 0.26, 0.16)], [CREAM, star(7, 0.14, 0.08)],
  ], {scale: 0.9 + 0.1 * wave(t), turn: 0.06 * wave(2 * t)})},
  {id: 'bolt', category: 'crash', name: 'Bolt', frames: 8, draw: t => all([
    [GOLD, [[0.58, 0.06], [0.22, 0.56], [0.46, 0.56], [0.36, 0.94], [0.78, 0.4], [0.52, 0.4], [0.7, 0.06]]],
    [CREAM, [[0.57, 0.12], [0.32, 0.5], [0.4, 0.5], [0.62, 0.12]]],
  ], {x: 0.02 * wave(2 * t), scale: 0.95 + 0.05 * wave(3 * t)})},
  {id: 'fire', category: 'crash', name: 'Fire', frames: 12, draw: t => [
    ...all([[RED, flame(0.42, 0.05 * wave(t))], [ORANGE, moved(flame(0.36, -0.05 * wave(t + 0.2)), {scale: 0.74, y: 0.1})], [GOLD, moved(flame(0.3, 0.06 * wave(t + 0.5)), {scale: 0.46, y: 0.19})]]),
  ]},
  {id: 'skull', category: 'crash', name: 'Skull', frames: 8, draw: t => all([
    [CREAM, ring(28, 0.34, 0.5, 0.42)], [CREAM, box(0.34, 0.6, 0.32, 0.28)], [DARK, ring(14, 0.1, 0.37, 0.45)], [DARK, ring(14, 0.1, 0.63, 0.45)],
    [DARK, [[0.5, 0.55], [0.45, 0.65], [0.55, 0.65]]], ...[0.41, 0.49, 0.57].map(x => [DARK, box(x, 0.74, 0.02, 0.14)]),
  ], {turn: 0.1 * wave(t)})},
  {id: 'arrow', category: 'signs', name: 'Arrow', frames: 8, draw: t => all([
    [RED, [[0.5, 0.88], [0.82, 0.52], [0.62, 0.52], [0.62, 0.12], [0.38, 0.12], [0.38, 0.52], [0.18, 0.52]]],
  ], {y: 0.06 * wave(t), scale: 0.86})},
  {id: 'ring', category: 'signs', name: 'Ring', frames: 8, draw: t => {
    const outer = ring(40, 0.42 + 0.03 * wave(t)), inner = ring(40, 0.34 + 0.03 * wave(t)).reverse();
    return all([[RED, [...outer, outer[0], inner.at(-1), ...inner]]]);
  }},
  {id: 'look', category: 'signs', name: 'Look!', frames: 8, draw: t => all([
    [GOLD, [[0.38, 0.08], [0.62, 0.08], [0.57, 0.64], [0.43, 0.64]]], [GOLD, ring(20, 0.1, 0.5, 0.82)],
  ], {turn: 0.14 * wave(t), scale: 0.9})},
  {id: 'flag', category: 'signs', name: 'Flag', frames: 12, draw: t => {
    const at = (column, row) => [0.2 + column * 0.11, 0.14 + row * 0.11 + 0.03 * wave(column / 6 - t) * column / 3];
    const squares = [];
    for (let c = 0; c < 6; c++) for (let r = 0; r < 4; r++) squares.push([(c + r) % 2 ? DARK : CREAM, [at(c, r), at(c + 1, r), at(c + 1, r + 1), at(c, r + 1)]]);
    return all([[ORANGE, box(0.14, 0.08, 0.06, 0.86)], ...squares]);
  }},
  {id: 'crown', category: 'fun', name: 'Crown', frames: 8, draw: t => all([
    [GOLD, [[0.1, 0.3], [0.3, 0.5], [0.5, 0.16], [0.7, 0.5], [0.9, 0.3], [0.82, 0.82], [0.18, 0.82]]], [ORANGE, box(0.18, 0.72, 0.64, 0.1)],
    [RED, ring(14, 0.05, 0.5, 0.6)], [BLUE, ring(14, 0.04, 0.32, 0.62)], [GREEN, ring(14, 0.04, 0.68, 0.62)],
  ], {y: 0.03 * wave(t), turn: 0.07 * wave(t)})},
  {id: 'shades', category: 'fun', name: 'Shades', frames: 10, draw: t => {
    const shine = 0.08 + 0.3 * t;
    return all([
      [DARK, [[0.06, 0.34], [0.94, 0.34], [0.9, 0.62], [0.62, 0.66], [0.54, 0.46], [0.46, 0.46], [0.38, 0.66], [0.1, 0.62]]],
      ...[0, 0.48].map(x => [BLUE, [[x + shine, 0.4], [x + shine + 0.05, 0.4], [x + shine + 0.01, 0.58], [x + shine - 0.04, 0.58]].map(([px, py]) => [Math.min(Math.max(px, x + 0.1), x + 0.42), py])]),
    ], {turn: 0.05 * wave(t)});
  }},
  {id: 'heart', category: 'fun', name: 'Heart', frames: 10, draw: t => all([
    [RED, Array.from({length: 40}, (_, i) => { const a = TURN * i / 40; return [0.5 + 0.026 * 16 * Math.sin(a) ** 3, 0.47 - 0.026 * (13 * Math.cos(a) - 5 * Math.cos(2 * a) - 2 * Math.cos(3 * a) - Math.cos(4 * a))]; })],
  ], {scale: 0.86 + 0.1 * Math.abs(wave(t))})},
  {id: 'wheel', category: 'fun', name: 'Wheel', frames: 12, draw: t => all([
    [DARK, ring(36, i => i % 2 ? 0.45 : 0.4)], [GOLD, ring(24, 0.25)], ...[0, 1, 2, 3, 4].map(i => [DARK, ring(10, 0.05, 0.5 + 0.15 * Math.sin(TURN * i / 5), 0.5 - 0.15 * Math.cos(TURN * i / 5))]), [CREAM, ring(12, 0.06)],
  ], {turn: TURN * t / 5})},
];
