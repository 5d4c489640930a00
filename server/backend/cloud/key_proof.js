// For games that met this server before it had its key, or know another one of it. Whoever passes their question on to us gets a
// proof for our key, which isn't theirs.
const {createHash, createHmac, createPublicKey} = require('node:crypto');
const fs = require('node:fs');
const {define, anybody, perMinute} = require('./rights');
const {Id, Text} = require('./forms');
const {sql} = require('../sql');

const digest = (data, form) => createHash('sha256').update(data).digest(form);
const ownKey = () => `sha256//${digest(createPublicKey(fs.readFileSync('tls.pem')).export({type: 'spki', format: 'der'}), 'base64')}`;

// `session`: the digest of the session's token
define('ProveKey', anybody, perMinute(300), {player: Id, session: Text(64)}, async ({params: {player, session}}) => {
  const all = await sql('SELECT "sessionToken" AS token FROM "_Session" WHERE "user" = $1 AND ("expiresAt" IS NULL OR "expiresAt" > $2)', [player, new Date()]);
  const known = all.find(({token}) => digest(token, 'hex') === session);
  return known ? {proof: createHmac('sha256', known.token).update(ownKey()).digest('hex')} : {};
});
