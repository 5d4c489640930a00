// The sounds: for each, the air pressure at a time in seconds.
const {TURN, tone, square, noise, hit} = require('./waves');

const sounds = [
  {id: 'siren', category: 'hype', name: 'Siren', length: 2.4, at: t => 0.5 * Math.min(1, 4 * t, 6 * (2.4 - t)) * Math.sin(TURN * (700 * t - 300 / TURN / 0.8 * Math.cos(TURN * 0.8 * t)))},
  {id: 'drum_roll', category: 'hype', name: 'Drum roll', length: 2.2, at: t => {
    const beat = t < 1.7 ? t % 0.045 : 1;
    return (0.25 + 0.3 * t) * noise(t) * Math.exp(-beat / 0.02) + 0.9 * hit(t, 1.75, 0.25) * (noise(t) + tone(90, t)) / 2;
  }},
  {id: 'cowbell', category: 'funny', name: 'Cowbell', length: 0.7, at: t => 0.6 * hit(t, 0, 0.12) * (square(540, t) + square(800, t))},
  {id: 'coin', category: 'funny', name: 'Coin', length: 0.8, at: t => 0.5 * (t < 0.08 ? square(988, t) : hit(t, 0.08, 0.2) * square(1319, t))},
  {id: 'fail', category: 'funny', name: 'Oh no', length: 1.6, at: t => {
    const step = Math.min(3, Math.floor(t / 0.32)), hertz = [311, 294, 277, 262][step] * (step === 3 ? 1 + 0.02 * tone(6, t) : 1);
    return 0.45 * (square(hertz, t) + tone(hertz / 2, t)) * Math.min(1, 5 * (1.6 - t)) * Math.min(1, 30 * (t - 0.32 * step));
  }},
  {id: 'thud', category: 'impact', name: 'Thud', length: 0.9, at: t => hit(t, 0, 0.16) * tone(70 - 30 * t, t) + 0.5 * hit(t, 0, 0.03) * noise(t)},
  {id: 'smash', category: 'impact', name: 'Smash', length: 1.4, at: t => 0.7 * hit(t, 0, 0.22) * noise(t) + [0.06, 0.15, 0.22, 0.37, 0.5].reduce((sum, at, i) => sum + 0.2 * hit(t, at, 0.07) * tone(2100 + 640 * i, t), 0)},
];

module.exports = sounds;
