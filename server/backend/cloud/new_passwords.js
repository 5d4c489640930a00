// A player who has forgotten their password gets a code, with which they set a new one. It comes by mail. Without a mail
// server, the operator makes the code and passes it on: see ../reset_code.
const {createHmac, randomBytes} = require('node:crypto');
const {MASTER, refuse} = require('./checks');
const {define, anybody, perMinute, perHour} = require('./rights');
const {Text} = require('./forms');
const {inTurn} = require('./records');
const {Guesses, Tries} = require('./tries');
const {addressOf} = require('../senders');
const {LONGEST_PASSWORD, findUser, guesserOf} = require('./accounts');
const mail = require('../mail');
const {Shared, isAlive} = require('../shared');

const MINUTE = 60 * 1000, DAY = 24 * 60 * MINUTE;
const MAILED_LIFE = 15 * MINUTE, TOLD_LIFE = DAY, PAUSE = MINUTE;
const guesses = new Guesses('codes for passwords', 50);
const mails = new Tries('mails', 5, 60 * MINUTE);  // mails to one player that people at one address can request
const codes = new Shared('codes', TOLD_LIFE);  // by the user's id: {seed, made, until}

// A code that is still valid stays the same. So a stranger who requests one for somebody else doesn't make that player's
// code invalid.
async function codeFor(user, life) {
  const now = Date.now(), known = await codes.get(user.id), isGood = known?.until > now;
  const seed = isGood ? known.seed : randomBytes(16).toString('hex');
  await codes.set(user.id, {seed, made: now, until: Math.max(now + life, isGood ? known.until : 0)});
  return codeFrom(seed);
}

// The database holds only the seed, so whoever reads it can't tell the code.
const codeFrom = seed => String(createHmac('sha256', Parse.masterKey).update(seed).digest().readUInt32BE() % 1e6).padStart(6, '0');

// The answer doesn't tell whether there is such a user. At most one mail is sent in a minute.
define('RequestPasswordResetCode', anybody, perHour(60), {emailOrUsername: Text(200)}, async request => {
  const name = request.params.emailOrUsername;
  if (!mail.canSend) return {ask: process.env.GRAVELMAW_OPERATOR ?? ''};
  await mail.check();
  const user = await findUser(name), asked = `${addressOf(request)} ${user?.id}`;
  const code = await inTurn(`code ${user?.id ?? name}`, async () => {  // or many requests at once would each send a mail
    if (!user || isAlive((await codes.get(user.id))?.made + PAUSE, PAUSE) || mails.isOver(asked)) return undefined;
    mails.add(asked);
    return codeFor(user, MAILED_LIFE);
  });
  if (!code) return {};
  mail.send(user.get('email'), 'A new password for Gravelmaw',
            `Somebody, hopefully you, wants a new password for the account "${user.get('username')}" in Gravelmaw.\n\n` +
            `The code is ${code}. It works for 15 minutes.\n\nIf it wasn't you, do nothing: your password stays as it is.\n`);
  return {};
});

const operator = request => request.master || refuse('Only the operator may do that.');

define('MakePasswordResetCode', operator, perMinute(60), {emailOrUsername: Text(200)}, async request => {
  const user = await findUser(request.params.emailOrUsername);
  if (!user) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'There is no such player.');
  return {code: await codeFor(user, TOLD_LIFE), username: user.get('username'), email: user.get('email')};
});

const wrongCode = () => new Parse.Error(Parse.Error.VALIDATION_ERROR, 'That code is wrong or has expired.');

define('ResetPasswordWithCode', anybody, perHour(60), {emailOrUsername: Text(200), code: Text(20), newPassword: Text(LONGEST_PASSWORD)}, async request => {
  const user = await findUser(request.params.emailOrUsername), password = request.params.newPassword;
  const refuse = () => { throw wrongCode(); };
  if (!user) refuse();
  const made = await codes.get(user.id), isRight = made && Date.now() < made.until && codeFrom(made.seed) === request.params.code;
  await guesses.count(user.id, request, {...guesserOf(request, user), check: () => isRight || refuse(), refuse});
  await codes.delete(user.id);
  await user.save({password}, MASTER);
  return true;
});
