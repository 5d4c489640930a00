// Runs our own SQL, on the same connections as the queries of the protocol's server.
//
//   const [{plays}] = await sql('SELECT count(*)::int AS plays FROM "Replay" WHERE "user" = $1', [user.id]);
//   await transaction(async sql => { ... });    // an exception undoes all its changes
//
// Values are always passed separately, never written into the SQL: an array for = ANY($1), an object for json. Large numbers
// (bigint, numeric, count(*) without ::int) are returned as texts. A pointer is stored as the id of its record, a file as
// its name.
const {PLAYERS, turnsByAddress} = require('./senders');

let database;

// A query with a name is planned only once for each connection. Queries with ILIKE get none, since their best plan depends
// on the searched words.
const MOST_PLANNED = 500;  // queries
const names = new Map();
function nameOf(text) {
  if (!names.has(text) && names.size < MOST_PLANNED && !text.includes('ILIKE')) names.set(text, `text ${names.size}`);
  return names.get(text);
}

const CHANGED = '0A000';  // PostgreSQL's code for an outdated plan: a newer backend has added a column to the table
const on = connection => (text, values = []) => connection.any({text, values, ...nameOf(text) && {name: nameOf(text)}})
  .catch(error => { if (error.code === CHANGED) return connection.any({text, values}); throw error; });

// Each process has ten connections. Slow queries from one address must leave some of them for others.
const MOST_OF_ADDRESS = Math.min(Math.ceil(PLAYERS * 3 / 8), 8);
const inTurn = turnsByAddress(MOST_OF_ADDRESS);

const sql = (text, values) => inTurn(() => on(database)(text, values));

// `work` gets its own sql() function. It occupies one of ten connections, so it should only wait for the database, and not
// use records.js, which needs another connection.
const transaction = work => database.tx(connection => work(on(connection)));

// A separate connection for this process's locks.
const connect = onLost => database.connect({direct: true, onLost}).then(on);

const use = adapter => { database = adapter._client; };  // the library offers no public way to its database connection

module.exports = {MOST_OF_ADDRESS, sql, transaction, connect, use};
