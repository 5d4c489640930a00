// Loaded into each process of a backend before anything else: half an hour passes there in a second, or whatever the game that
// has started it says. That has the same clock: see fast_clock.h.
const fs = require('node:fs');

const [start, speed] = process.env.FAST_CLOCK.split(' ').map(Number), Real = Date;
const fast = time => start + (time - start) * speed;

globalThis.Date = class Date extends Real {
  constructor(...parts) {
    if (parts.length) super(...parts);
    else super(Date.now());
  }
  static now() {
    return Math.round(fast(Real.now()));
  }
};

// Files have the disk's times.
const {stat} = fs.promises;
fs.promises.stat = async (...which) => {
  const file = await stat(...which);
  file.mtimeMs = fast(file.mtimeMs);
  return file;
};

// What is done every hour
const LONG = 10 * 60 * 1000, {setInterval} = globalThis;
globalThis.setInterval = (work, wait, ...rest) => setInterval(work, wait < LONG ? wait : wait / speed, ...rest);
