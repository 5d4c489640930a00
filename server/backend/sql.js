// SQL of our own, beside the queries that the protocol's server writes, on the same connections.
//
//   const [{plays}] = await sql('SELECT count(*)::int AS plays FROM "Replay" WHERE "user" = $1', [user.id]);
//   await transaction(async sql => { ... });    // what it throws undoes all of it
//
// Values are bound, never part of the text: an array for = ANY($1), an object for json. Large numbers (bigint, numeric, count(*)
// without ::int) come as texts. A pointer is stored as the id of its record, a file as its name.
const {PLAYERS, turnsByAddress} = require('./senders');

let database;

// A connection plans each text once, for all values. Not with ILIKE: how many names fit depends on the words.
const MOST_PLANNED = 500;  // texts
const names = new Map();
function nameOf(text) {
  if (!names.has(text) && names.size < MOST_PLANNED && !text.includes('ILIKE')) names.set(text, `text ${names.size}`);
  return names.get(text);
}

const CHANGED = '0A000';  // a newer backend has given the table another field since
const on = connection => (text, values = []) => connection.any({text, values, ...nameOf(text) && {name: nameOf(text)}})
  .catch(error => { if (error.code === CHANGED) return connection.any({text, values}); throw error; });

// Each process has ten connections. Long queries from one address must leave some of them to the others.
const MOST_OF_ADDRESS = Math.min(Math.ceil(PLAYERS * 3 / 8), 8);
const inTurn = turnsByAddress(MOST_OF_ADDRESS);

const sql = (text, values) => inTurn(() => on(database)(text, values));

// `work` gets an sql() of its own. It holds one of ten connections, so it should wait for nothing but the database, and not for
// records either: they are read on another connection.
const transaction = work => database.tx(connection => work(on(connection)));

// A connection that is this process's alone, as long as it lasts: for locks.
const connect = onLost => database.connect({direct: true, onLost}).then(on);

const use = adapter => { database = adapter._client; };  // the library offers its database nowhere else

module.exports = {MOST_OF_ADDRESS, sql, transaction, connect, use};
