// Paint that its maker has archived is deleted after a week, as the game announces, unless a record still uses it.
const {MASTER} = require('./checks');
const {isPaintNamed} = require('./kept');
const {hourly} = require('../turns');

const HOUR = 3600 * 1000, KEEPS = 7 * 24 * HOUR;

async function sweep() {
  const old = new Parse.Query('ZOZizizaEvent').lessThan('archivedAt', new Date(Date.now() - KEEPS));
  await old.eachBatch(async events => {
    for (const event of events) if (!await isPaintNamed(event)) await event.destroy(MASTER);  // its files go with those that nothing names
  }, MASTER);
}

hourly('Archived liveries stay', sweep);
