// What a board shows of the trucks that its players drove: their icons, and on which body the paint lies.
const {findByIds} = require('./records');

// `rows` are changed. Each names its paint in `liveryId`, or has none.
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
