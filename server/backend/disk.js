// Tells the operator when the disk is filling up, once for each step: players read that the server is full long before it is.
const {RESERVE, room} = require('./files');

const MB = 1 << 20, MINUTE = 60 * 1000;
const STEPS = [
  {below: 4 * RESERVE, says: `Below ${RESERVE / MB} MB, players can save nothing more.`},
  {below: RESERVE, says: 'Players can save nothing more. Make room, and they can again.'},
];
let told = 0;  // steps

function look() {
  const left = room(), step = STEPS.filter(({below}) => left < below).length;
  if (step > told) console.error(`The disk has ${Math.floor(left / MB)} MB left. ${STEPS[step - 1].says}`);
  told = left > 2 * STEPS[0].below ? 0 : Math.max(step, told);  // a file that comes and goes at the edge is no news
}

exports.watch = () => {
  look();
  setInterval(look, MINUTE).unref();
};
