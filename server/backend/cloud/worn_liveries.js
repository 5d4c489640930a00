// Adds to the rows of a board how the players' trucks look: the paint's icon, and the body that it was made for.
const {findByIds} = require('./records');

// Changes `rows` itself. Each has the id of its paint in `liveryId`, or none.
async function addLiveries(rows) {
  const ids = [...new Set(rows.map(row => row?.liveryId).filter(Boolean))];
  const events = new Map((ids.length ? await findByIds('ZOZizizaEvent', ids) : []).map(event => [event.id, event]));
  for (const row of rows.filter(Boolean)) {
    const event = events.get(row.liveryId);
    Object.assign(row, {liveryIconUrl: event?.get('iconFile')?.url() ?? '', liveryPrefabName: event?.get('prefabName') ?? ''});
  }
  return rows;
}

module.exports = {addLiveries};
