// Tells the operator when the disk is filling up, once for each step: players read that the server is full long before it is.
const {forUploads, room} = require('./files');

const MB = 1 << 20, MINUTE = 60 * 1000;
const stepsOf = reserve => [
  {below: 4 * reserve, says: `Below ${Math.ceil(reserve / MB)} MB, players can save nothing but their careers.`},
  {below: reserve, says: 'Players can save nothing but their careers. Make room, and they can again.'},
];
let told = 0;  // steps

function look() {
  const left = room(), steps = stepsOf(forUploads()), step = steps.filter(({below}) => left < below).length;
  if (step > told) console.error(`The disk has ${Math.floor(left / MB)} MB left. ${steps[step - 1].says}`);
  told = left > 2 * steps[0].below ? 0 : Math.max(step, told);  // a file that comes and goes at the edge is no news
}

exports.watch = () => {
  look();
  setInterval(look, MINUTE).unref();
};
