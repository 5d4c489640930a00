// Warns the operator when the disk is filling up, once at each step. The first warning comes long before players can't save
// any more.
const {statfsSync} = require('node:fs');
const {forUploads, room} = require('./files');

const MB = 1 << 20, MINUTE = 60 * 1000;
const stepsOf = reserve => [
  {below: 4 * reserve, says: `Below ${Math.ceil(reserve / MB)} MB, players can save nothing but their careers.`},
  {below: reserve, says: 'Players can save nothing but their careers. Make room, and they can again.'},
];
function leftNow() {
  const {bavail, bsize, ffree} = statfsSync('.');
  return room() < bavail * bsize ? `room for ${ffree} more files` : `${Math.floor(room() / MB)} MB left`;
}
let told = 0;  // the number of steps for which there was a warning

function look() {
  const left = room(), steps = stepsOf(forUploads()), step = steps.filter(({below}) => left < below).length;
  if (step > told) console.error(`The disk has ${leftNow()}. ${steps[step - 1].says}`);
  // The warnings start again only when much room is free, so that small changes don't repeat them.
  told = left > 2 * steps[0].below ? 0 : Math.max(step, told);
}

exports.watch = () => {
  look();
  setInterval(look, MINUTE).unref();
};
