// Makes sounds from a short description: some words choose the kind of sound, and the rest of the text varies it, so "a big
// slow horn" differs from "a horn".
const {RATE, TURN, tone, square, noise, hit} = require('./waves');

// Noise around one pitch: a band-pass filter. It keeps a state, so each sound needs a new one.
function band(hertz, width) {
  let low = 0, middle = 0;
  return (input, pitch = hertz) => {
    const f = 2 * Math.sin(Math.PI * Math.min(pitch, 3600) / RATE);
    low += f * middle;
    middle += f * (input - low - width * middle);
    return middle;
  };
}
// A voice: a buzz at one pitch, coloured by a mouth that is shaped for another pitch. Both may change with time.
function voice(width, hertz, mouth, breath = 0.2) {
  const throat = band(1000, width);
  let turn = 0;
  return t => { turn += hertz(t) / RATE; return throat(2 * (turn % 1) - 1 + breath * noise(t), mouth(t)); };
}
const swell = (t, length, rise = 0.05, fall = 0.15) => Math.min(1, t / rise, (length - t) / fall);

// `p`: the pitch (1 is usual, 0.5 an octave lower); `n`: a number from 0 to 1 that follows from the whole text, for variety.
// Each kind gives a function from the time to the air pressure.
const KINDS = [
  ['engine rev motor exhaust throttle diesel', 2.6, (p, n, length) => {
    const pipe = band(300 * p, 0.5);
    let turn = 0;
    return t => {
      turn += (38 + 70 * Math.sin(Math.PI * Math.min(1, t / length * (1.1 + 0.4 * n))) ** 2) * p / RATE;
      const fire = (turn * 4) % 1, bang = Math.exp(-fire * 6) * (0.75 + 0.25 * noise(Math.floor(turn * 4) / 999));
      return swell(t, length) * (0.8 * pipe(bang - 0.17 + 0.12 * noise(t)) + 0.35 * Math.sin(TURN * turn * 2));
    };
  }],
  ['screech skid tyre tire tires tyres brake brakes drift squeal', 1.7, (p, n, length) => {
    const grip = band(1350 * p, 0.06), other = band(1900 * p, 0.08);
    return t => 0.35 * swell(t, length) * (grip(noise(t), (1350 + 180 * Math.sin(9 * t + 6 * n)) * p) + 0.6 * other(noise(t + 1)));
  }],
  ['crash smash wreck break glass shatter metal', 1.8, (p, n) => {
    const body = band(420 * p, 0.5);
    return t => hit(t, 0, 0.3) * body(noise(t)) * 1.2 + [0.02, 0.11, 0.19, 0.33, 0.48, 0.7].reduce((sum, at, i) => sum + 0.16 * hit(t, at + 0.05 * n, 0.09) * tone((1700 + 577 * i) * p, t), 0);
  }],
  ['explosion explode boom bomb blast thunder cannon', 2.6, p => {
    const rumble = band(95 * p, 0.7);
    return t => 1.5 * hit(t, 0, 0.7) * rumble(noise(t), (40 + 320 * hit(t, 0, 0.2)) * p) + 0.5 * hit(t, 0, 0.02) * noise(t);
  }],
  ['horn honk truck airhorn beep hoot', 1.3, (p, n, length) => t => 0.28 * swell(t, length, 0.03, 0.1) * (square(311 * p, t) + square((370 + 30 * n) * p, t) + square(466 * p, t))],
  ['siren police alarm ambulance', 2.6, (p, n, length) => {
    let turn = 0;
    return t => { turn += (750 + 350 * Math.sin(TURN * (0.6 + 2 * n) * t)) * p / RATE; return 0.5 * swell(t, length) * Math.sin(TURN * turn); };
  }],
  ['crowd cheer cheering applause clap audience fans stadium', 3, (p, n, length) => {
    const voices = [500, 900, 1400, 2300].map(hertz => band(hertz * p, 0.35));
    return t => swell(t, length, 0.5, 1) * voices.reduce((sum, voice, i) => sum + voice(noise(t + i)) * (0.35 + 0.1 * Math.sin(5 * t + 2 * i + n)), 0);
  }],
  ['laser zap ray space alien pew', 0.7, (p, n) => { let turn = 0; return t => { turn += (300 + 2400 * hit(t, 0, 0.1 + 0.1 * n)) * p / RATE; return 0.5 * hit(t, 0, 0.3) * Math.sign(Math.sin(TURN * turn)); }; }],
  ['boing spring bounce jump cartoon', 1.1, (p, n) => t => 0.7 * hit(t, 0, 0.4) * tone(1, (160 + 60 * n) * p * t + 3 * Math.sin(TURN * 9 * t) * hit(t, 0, 0.5))],
  ['whoosh swoosh wind air fly flying pass', 1.2, (p, n, length) => { const air = band(800, 0.4); return t => 0.9 * Math.sin(Math.PI * t / length) ** 2 * air(noise(t), (300 + 1800 * Math.sin(Math.PI * t / length)) * p); }],
  ['bell gong ring ding church', 2.4, p => t => 0.3 * [1, 2.76, 5.4, 8.93].reduce((sum, part, i) => sum + hit(t, 0, 1 / (1 + i)) * tone(330 * p * part, t) / (1 + 0.5 * i), 0)],
  ['whistle referee', 1, (p, n, length) => t => 0.4 * swell(t, length, 0.02, 0.05) * tone(1, 2900 * p * t + 0.8 * Math.sin(TURN * 28 * t))],
  ['drum drums beat thud punch hit kick stomp', 1.2, (p, n) => t => [0, 0.22 + 0.1 * n, 0.45].reduce((sum, at) => sum + (t < at ? 0 : hit(t, at, 0.13) * tone(1, 70 * p * (t - at) + 3 * (1 - Math.exp(-(t - at) / 0.04)))), 0)],
  ['monster growl roar dragon dinosaur beast lion tiger bear', 2, (p, n, length) => { const throat = band(420 * p, 0.25); return t => 1.1 * swell(t, length, 0.1, 0.5) * throat((tone(52 * p, t) > 0.6 ? 1 : -0.2) * (0.7 + 0.3 * noise(t)), (300 + 350 * Math.sin(Math.PI * t / length)) * p); }],
  ['scream shriek squawk bird heron eagle hawk seagull crow caw', 1.2, (p, n, length) => {
    const bend = t => Math.sin(Math.PI * Math.min(1, t / length));
    const call = voice(0.2, t => (620 + 380 * bend(t) + 70 * Math.sin(TURN * (24 + 8 * n) * t)) * p, t => (1700 + 900 * bend(t)) * p, 0.6);
    return t => swell(t, length, 0.04, 0.3) * call(t);
  }],
  ['dog bark woof puppy', 1, (p, n) => {
    const starts = [0, 0.32 + 0.1 * n], since = t => t - (starts.findLast(at => at <= t) ?? 0);
    const bark = voice(0.3, t => (260 - 400 * Math.min(0.3, since(t))) * p, t => (500 + 900 * hit(since(t), 0, 0.08)) * p, 0.5);
    return t => Math.min(1, since(t) / 0.01) * hit(since(t), 0, 0.09) * bark(t);
  }],
  ['cow moo bull cattle', 2, (p, n, length) => {
    const moo = voice(0.2, t => (105 + 40 * Math.sin(Math.PI * t / length)) * p, t => (280 + 320 * Math.sin(Math.PI * t / length)) * p);
    return t => swell(t, length, 0.2, 0.5) * moo(t);
  }],
  ['cat meow kitten', 1, (p, n, length) => {
    const bend = t => Math.sin(Math.PI * Math.min(1, t / length));
    const meow = voice(0.2, t => (430 + 260 * bend(t)) * p, t => (900 + 1300 * bend(t)) * p, 0.1);
    return t => swell(t, length, 0.08, 0.35) * meow(t);
  }],
  ['laugh laughter haha giggle', 1.8, (p, n, length) => {
    const pace = 0.17 + 0.05 * n, ha = voice(0.2, t => (230 - 50 * t / length) * p, () => 950 * p, 0.5);
    return t => swell(t, length, 0.02, 0.6) * Math.sin(Math.PI * Math.min(1, (t % pace) / pace * 1.4)) * ha(t);
  }],
  ['water splash rain river sea wave mud', 2, (p, n, length) => {
    const spray = band(1500 * p, 0.5), drops = band(700 * p, 0.08);
    return t => swell(t, length, 0.03, 1.2) * (0.7 * spray(noise(t), (500 + 1500 * hit(t, 0, 0.5)) * p) + 0.5 * drops(noise(Math.floor(t * 40) / 40) * (t * 40 % 1 < 0.1), (500 + 500 * noise(Math.floor(t * 40) / 40)) * p));
  }],
  ['gun gunshot shot shotgun rifle', 1.1, p => { const far = band(500 * p, 0.6); return t => hit(t, 0, 0.03) * noise(t) + 0.9 * hit(t, 0, 0.25) * far(noise(t), (200 + 900 * hit(t, 0, 0.05)) * p); }],
  ['clock tick click countdown', 2, p => t => { const since = t % 0.5; return hit(since, 0, 0.012) * tone((t % 1 < 0.5 ? 2100 : 1700) * p, since); }],
  ['heart heartbeat pulse', 2.4, p => t => { const since = t % 0.8; return [0, 0.2].reduce((sum, at) => sum + (since < at ? 0 : hit(since, at, 0.07) * tone(1, 55 * p * (since - at) + 1 - Math.exp(-(since - at) / 0.03))), 0); }],
  ['helicopter chopper propeller plane', 2.6, (p, n, length) => { const blades = band(260 * p, 0.5); return t => swell(t, length, 0.4, 0.6) * blades(noise(t) * hit(t % (0.075 / p), 0, 0.018)); }],
  ['fanfare trumpet win victory music tada', 1.6, (p, n, length) => t => { const hertz = [392, 392, 523, 659][Math.min(3, Math.floor(t / 0.17))] * p; return 0.3 * swell(t, length, 0.02, 0.4) * (square(hertz, t) + square(hertz * 1.5, t) * (t > 0.5) + tone(hertz * 2, t)); }],
];

const DEEPER = /\b(big|deep|low|huge|giant|monster|heavy|slow)\b/, HIGHER = /\b(small|high|tiny|little|toy|light|fast)\b/;

// The sound that the words describe; undefined if no word is known.
function soundFrom(prompt) {
  const text = prompt.toLowerCase(), words = text.split(/[^a-z]+/);
  const meant = word => known => known.split(' ').some(one => word === one || word === `${one}s` || word === `${one}ing`);
  // The last known word counts: "a monster horn" is a horn. "Roar" gives way to any other, so a roaring engine is an engine.
  const called = words.toReversed().sort((a, b) => a.startsWith('roar') - b.startsWith('roar'));
  const [found] = called.map(word => KINDS.find(([known]) => meant(word)(known))).filter(Boolean);
  if (!found) return undefined;
  const n = [...text].reduce((sum, c) => (sum * 31 + c.charCodeAt(0)) % 1009, 7) / 1009;
  const pitch = (DEEPER.test(text) ? 0.7 : HIGHER.test(text) ? 1.45 : 1) * (0.94 + 0.12 * n), length = found[1] * (/\blong\b/.test(text) ? 1.8 : /\bshort\b/.test(text) ? 0.6 : 1);
  const make = found[2](pitch, n, length), samples = Float32Array.from({length: Math.round(length * RATE)}, (_, i) => make(i / RATE));
  const loudest = samples.reduce((most, one) => Math.max(most, Math.abs(one)), 0.01);
  return {length, at: t => 0.85 / loudest * samples[Math.round(t * RATE)]};
}

module.exports = {soundFrom, knownSounds: KINDS.map(([words]) => words.split(' ')[0])};
