// Paint that its maker has archived is deleted after a week, as the game says, unless somebody still names it.
const {MASTER} = require('./checks');
const {isPaintNamed} = require('./kept');

const HOUR = 3600 * 1000, KEEPS = 7 * 24 * HOUR;

async function sweep() {
  const old = new Parse.Query('ZOZizizaEvent').lessThan('archivedAt', new Date(Date.now() - KEEPS));
  await old.eachBatch(async events => {
    for (const event of events) if (!await isPaintNamed(event)) await event.destroy(MASTER);  // its files go with those that nothing names
  }, MASTER);
}

const sweepNow = () => sweep().catch(error => console.error('Archived liveries stay:', error.message));
setInterval(sweepNow, HOUR).unref();
setTimeout(sweepNow, 1000).unref();  // once the server answers
