const {statfsSync} = require('node:fs');

// The free bytes on the folder's disk. Many disks have room for only so many files, however small, and are as full as the fuller of
// both. The system answers at once, but the asynchronous call would have to wait for files that are being written.
function roomOn(folder) {
  const {blocks, bavail, bsize, files, ffree} = statfsSync(folder);
  return Math.min(bavail * bsize, files ? ffree / files * blocks * bsize : Infinity);
}

module.exports = roomOn;
