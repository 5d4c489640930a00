// A game that has a session, but doesn't know this server's key, asks for a proof: it comes from a version without keys, or we have
// lost ours. The proof is our key, signed with the session. Whoever passes the question on to us gets one that isn't for their key.
//
// Nobody can have `ProveSession` sign a key: all that it signs has a blank.
const {createHmac} = require('node:crypto');
const {define, anybody, perMinute} = require('./rights');
const {Id, Text} = require('./forms');
const tokenOf = require('./kept_sessions');
const ownKey = require('../own_key');

const name = ownKey.nameOf(ownKey.pemIn('.'));

// `session`: the digest of the session's token
define('ProveKey', anybody, perMinute(300), {player: Id, session: Text(64)}, async ({params: {player, session}}) => {
  const token = await tokenOf(player, session);
  return token ? {proof: createHmac('sha256', token).update(name).digest('hex')} : {};
});
