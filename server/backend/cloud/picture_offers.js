const fs = require('node:fs');
const path = require('node:path');
const cut = require('../../cut');

// The choices that players have beside their own words. `snippet` is added to the painter's prompt.
const option = (key, label, snippet, more) => ({key, label, snippet, note: '', ...more});
const pose = (key, label, pitch, yaw, roll, fov) => option(key, label, '', {rotation: {pitch, yaw, roll}, fov});

const styles = [
  option('any', 'Surprise me', ''), option('flames', 'Flames', 'flames'), option('stripes', 'Stripes', 'stripes'), option('splatter', 'Splatter', 'splatter'),
  option('sharp', 'Sharp', 'tribal'), option('camouflage', 'Camouflage', 'camouflage'), option('space', 'Space', 'galaxy'), option('checks', 'Checks', 'checkered'),
];
const colours = [
  option('any', 'Any', ''), ...['Red', 'Orange', 'Yellow', 'Green', 'Blue', 'Purple', 'Pink', 'Black', 'White', 'Gold'].map(name => option(name.toLowerCase(), name, name.toLowerCase())),
];

// A flag's outline, with the pole on the left, in a box 150 wide and 100 high.
const shape = (key, label, svgPath) => option(key, label, '', {svgPath, svgWidth: 150, svgHeight: 100});
const threads = Array.from({length: 9}, (_, i) => `L130,${10 * i + 7} L148,${10 * i + 7} L148,${10 * i + 12} L130,${10 * i + 12}`).join(' ');
const shapes = [
  shape('rectangle', 'Rectangle', 'M0,0 L150,0 L150,100 L0,100 Z'), shape('square', 'Square', 'M0,0 L100,0 L100,100 L0,100 Z'),
  shape('pennant', 'Pennant', 'M0,0 L150,50 L0,100 Z'), shape('swallowtail', 'Swallowtail', 'M0,0 L150,0 L100,50 L150,100 L0,100 Z'),
  shape('burgee', 'Burgee', 'M0,0 L150,0 L120,50 L150,100 L0,100 Z'), shape('fishtail', 'Fishtail', 'M0,0 L120,0 Q150,25 120,50 Q150,75 120,100 L0,100 Z'),
  shape('streamer', 'Streamer', 'M0,35 L150,40 L150,60 L0,65 Z'), shape('double_pointed', 'Two points', 'M0,0 L120,0 L150,25 L120,50 L150,75 L120,100 L0,100 Z'),
  shape('rounded', 'Rounded', 'M0,0 L100,0 Q150,50 100,100 L0,100 Z'),
  shape('serrated', 'Serrated', 'M0,0 L120,0 L140,12 L120,25 L140,37 L120,50 L140,62 L120,75 L140,87 L120,100 L0,100 Z'),
  shape('chevron', 'Chevron', 'M0,0 L100,0 L150,50 L100,100 L0,100 Z'), shape('split_tail', 'Split tail', 'M0,0 L150,0 L80,50 L150,100 L0,100 Z'),
  shape('wavy', 'Wavy', 'M0,0 L100,0 C160,25 160,75 100,100 L0,100 Z'), shape('fringed', 'Fringed', `M0,0 L130,0 ${threads} L130,100 L0,100 Z`),
];

const pills = {
  flag: [{key: 'SHAPE', label: 'Shape', options: shapes}, {key: 'STYLE', label: 'Style', options: styles}, {key: 'COLOR', label: 'Color', options: colours}],
  logo: [{key: 'STYLE', label: 'Style', options: styles}, {key: 'COLOR', label: 'Color', options: colours}],
  poster: [
    {key: 'STYLE', label: 'Style', options: [
      option('sunburst', 'Sunburst', 'rays'), option('night', 'Night', 'galaxy'), option('fire', 'Fire', 'fire'), option('ice', 'Ice', 'ice'),
      option('neon', 'Neon', 'neon'), option('stars', 'Stars and stripes', 'american stars'), option('desert', 'Desert', 'desert'),
    ]},
    {key: 'POSE', label: 'Pose', options: [
      pose('standing', 'Standing', 0, 0, 0, 30), pose('wheelie', 'Wheelie', -28, 20, 0, 34), pose('jump', 'Jump', -12, 35, 8, 38), pose('nose', 'Nose stand', 30, -20, 0, 34),
      pose('corner', 'Cornering', 0, 40, 14, 30),
    ]},
    {key: 'TRUCK_NAME_POSITION', label: 'Name position', options: [option('top_horizontal', 'Top', 'title top'), option('bottom_horizontal', 'Bottom', 'title bottom')]},
  ],
  tyres: [],
};

// The words that the choices add to a prompt. Words that the player typed are used as they are.
const words = (kind, selected) => (pills[kind] ?? []).map(({key, options}) => {
  const chosen = selected?.[key];
  return typeof chosen?.custom === 'string' ? cut(chosen.custom, 100) : options.find(one => one.key === chosen)?.snippet ?? '';
}).filter(Boolean).join(' ');

// The choices that are stored with the picture: only those with simple keys, since players can send anything.
const plain = selected => Object.fromEntries(Object.entries(selected).filter(([key]) => /^\w{1,40}$/.test(key)));

// The places for a truck's name, for each body.
const BODIES = path.join(__dirname, '../../../content/Body');
const places = [{key: 'sides', label: 'Sides'}, {key: 'bonnet', label: 'Bonnet'}, {key: 'roof', label: 'Roof'}, {key: 'tail', label: 'Tail'}];
const placements = (fs.existsSync(BODIES) ? fs.readdirSync(BODIES) : []).filter(name => /^livery_\w+\.truck$/.test(name))
  .map(name => ({prefabName: path.basename(name, '.truck'), placements: places}));

const outline = selected => {
  const chosen = shapes.find(one => one.key === selected?.SHAPE);
  return chosen ? {outline: chosen.svgPath, outlineWidth: chosen.svgWidth} : {};
};

module.exports = {pills, words, outline, plain, placements};
