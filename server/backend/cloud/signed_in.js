// Who is signed in. The protocol's server asks its cache for that, and makes two long queries when it knows nothing. As a cache it gets
// one short look into the database: it is fast, and whoever logs out or loses a right has done so in all processes at once.
const {InMemoryCacheAdapter} = require('parse-server/lib/Adapters/Cache/InMemoryCacheAdapter');
const {jsonOf} = require('./records');
const {sql} = require('../sql');

const PLAYER = ':user:';  // between the server's id and the session's token; other keys are the server's business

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
