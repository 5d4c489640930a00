// Finds out who is signed in. The protocol's server first asks its cache, and makes two slow queries if that knows nothing.
// This cache looks into the database instead, with one fast query. So when somebody logs out or loses a right, that holds at
// once in all processes.
const {InMemoryCacheAdapter} = require('parse-server/lib/Adapters/Cache/InMemoryCacheAdapter');
const {jsonOf} = require('./records');
const {sql} = require('../sql');

// In the cache's keys, this stands before a session's token. Other keys are the protocol server's own business.
const PLAYER = ':user:';

class SignedIn extends InMemoryCacheAdapter {
  async get(key) {
    if (!key.includes(PLAYER)) return super.get(key);
    const sessionToken = key.slice(key.indexOf(PLAYER) + PLAYER.length);
    const [row] = await sql(`
      SELECT player.*, session."expiresAt" AS "_until" FROM "_Session" session JOIN "_User" player ON player."objectId" = session."user"
      WHERE "sessionToken" = $1`, [sessionToken]);
    return row ? {...jsonOf('_User', row), sessionToken, expiresAt: row._until?.toISOString()} : null;
  }
  async put(key, ...more) {
    if (!key.includes(PLAYER)) await super.put(key, ...more);
  }
}

module.exports = SignedIn;
