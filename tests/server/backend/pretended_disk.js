// Loaded into each process of a backend before anything else: its disk is full while there is a file "full" in the backend's folder,
// and too small for anybody's share while there is one called "small".
const fs = require('node:fs');

const {statfsSync} = fs, {statfs} = fs.promises;
fs.statfsSync = (...which) => Object.assign(statfsSync(...which), fs.existsSync('full') && {bavail: 1000});
fs.promises.statfs = async (...which) => Object.assign(await statfs(...which), fs.existsSync('small') && {blocks: 1});
