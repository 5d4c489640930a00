// Games that aren't sure whether this is the server that gave them a session ask for a proof before they send it.
const {createHash} = require('node:crypto');
const {sql} = require('../sql');

// The token of this player's session, if it still holds, by its digest. Undefined: there is none.
module.exports = async function tokenOf(player, digest) {
  const all = await sql('SELECT "sessionToken" AS token FROM "_Session" WHERE "user" = $1 AND ("expiresAt" IS NULL OR "expiresAt" > $2)', [player, new Date()]);
  return all.find(({token}) => createHash('sha256').update(token).digest('hex') === digest)?.token;
};
