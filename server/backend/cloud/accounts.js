const {MASTER, signedIn, wrong} = require('./checks');
const {define, anybody, account, administrator, perMinute, perHour, needTry} = require('./rights');
const {Text, Count, Whole, Maybe} = require('./forms');
const {checkFields, needRoom, needShare} = require('./guards');
const {checkName} = require('./names');
const {Tries, Guesses} = require('./tries');
const {PLAYERS, addressOf} = require('../senders');
const {isAddress} = require('../mail');
const {playersOwn} = require('../schema');
const {sql} = require('../sql');

const HOUR = 3600 * 1000;
const passwords = new Guesses('passwords', 200);
const registrations = new Tries('registrations', 4 * PLAYERS, HOUR);  // new accounts from one address
const newPasswords = new Tries('new passwords', 5, HOUR / 60);  // few, since storing a password takes the processor long
// Addresses and devices from which a player has signed in before; sessions of one player.
const MOST_PLACES = 10, MOST_SESSIONS = 50;
// The account's lists that may grow long.
const FROM_PLAYERS = ['favoriteLevels', 'favoriteAuthors', 'favoriteLevelGroups', 'posterAssignments'];
const LONGEST_ADDRESS = 100, SHORTEST_PASSWORD = 6, LONGEST_PASSWORD = 200;
const LOGIN = {emailOrUsername: Text(200), password: Text(LONGEST_PASSWORD)};

Parse.Cloud.beforeSave(Parse.User, async request => {
  const {object, master} = request, changed = object.dirtyKeys();
  if (!master && !changed.every(key => playersOwn.includes(key))) throw new Parse.Error(Parse.Error.OPERATION_FORBIDDEN, 'That field is the server\'s.');
  if (master) checkFields(object);
  if (object.isNew()) await register(request);
  else if (!master && changed.includes('password')) needTry(newPasswords, request);
  // Logging in refuses longer passwords.
  if (object.get('password')?.length > LONGEST_PASSWORD) wrong('That password is too long.');
  if (object.get('password')?.length < SHORTEST_PASSWORD) wrong(`A password needs at least ${SHORTEST_PASSWORD} letters.`);
  if (changed.includes('password')) cancelDeletion(object);
  if (changed.some(key => FROM_PLAYERS.includes(key))) needShare(object);
  if (changed.includes('isAdmin') && !object.get('isAdmin')) await endVisits(object);
  if (object.get('email')?.length > LONGEST_ADDRESS) wrong('That address is too long.');
  if (changed.includes('email') && object.get('email') && !isAddress(object.get('email'))) wrong('That is no mail address.');
  // The names are also stored in small letters, so that players can log in without minding the case.
  if (changed.includes('username')) object.set(await checkName(object));
  if (object.get('email')) object.set('loginEmail', object.get('email').toLowerCase());
  else if (object.get('loginEmail')) object.unset('loginEmail');  // somebody else may have that address by now
});

// If a player who asked to be deleted signs in again, the account stays; otherwise it is deleted after a week: see
// leaving.js. `cancelledDeletion` is kept until the game asks for it, to tell the player.
function cancelDeletion(user) {
  if (!user.get('deletionMarkedAt')) return false;
  user.set('cancelledDeletion', user.get('deletionMarkedAt'));
  user.unset('deletionMarkedAt');
  return true;
}
Parse.Cloud.afterLogin(async ({object}) => { if (cancelDeletion(object)) await object.save(null, MASTER); });

async function register(request) {
  needRoom();
  const address = addressOf(request);
  if (!request.master && registrations.isOver(address)) throw new Parse.Error(Parse.Error.REQUEST_LIMIT_EXCEEDED, 'Too many new accounts. Try again in an hour.');
  registrations.add(address);
  request.object.set('places', placesOf(request));
}

// The machine and the address from which a player signs in. Known ones are remembered, so that strangers who guess at the
// password can't lock the player out. Nor can they with the machine's name, since it counts together with the address.
const placesOf = request => [request.installationId, addressOf(request)].filter(Boolean);
function guesserOf(request, user) {
  const known = placesOf(request).filter(one => user?.get('places')?.includes(one));
  return {who: [...new Set([...known, addressOf(request)])].join(' '), isKnown: known.length > 0};
}
async function remember(user, request) {
  const known = user.get('places') ?? [], places = placesOf(request);
  if (!places.every(place => known.includes(place))) await user.save({places: [...new Set([...places, ...known])].slice(0, MOST_PLACES)}, MASTER);
}

// Mail addresses are tried first: a player whose name looks like somebody else's address must not get that person's codes.
async function findUser(emailOrUsername) {
  const by = field => new Parse.Query(Parse.User).equalTo(field, emailOrUsername.toLowerCase()).first(MASTER);
  return await by('loginEmail') ?? await by('loginName');
}

function wrongLogin(why = 'Invalid username/password.') {
  return new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, why);
}

// Runs `enter` for the user whose password the request holds.
async function withPassword(request, enter) {
  const user = await findUser(request.params.emailOrUsername), password = request.params.password;
  return passwords.count(user?.id ?? 'nobody', request, {
    ...guesserOf(request, user),
    check: () => {
      if (!user) throw wrongLogin();
      return enter(user, password);
    },
    refuse: () => { throw wrongLogin('Too many wrong passwords. Try again later.'); },
  });
}

define('LogInAsyncCaseInsensitive', anybody, perMinute(20), LOGIN, request => withPassword(request, async (user, password) => {
  const session = await Parse.User.logIn(user.get('username'), password, {installationId: request.installationId});
  await sql(`DELETE FROM "_Session" WHERE "objectId" IN (SELECT "objectId" FROM "_Session" WHERE "user" = $1 ORDER BY "createdAt" DESC OFFSET ${MOST_SESSIONS})`, [user.id]);
  await remember(user, request);
  return session.getSessionToken();
}));

define('ValidateAndUpdateUserVersion', account, perMinute(60), {currentVersion: Whole, utcOffsetMinutes: Count(-900, 900)}, async request => {
  const user = signedIn(request), {currentVersion, utcOffsetMinutes} = request.params;
  user.set({currentVersion, utcOffsetMinutes});
  cancelDeletion(user);
  const deletionMarkedAt = user.get('cancelledDeletion');
  user.unset('cancelledDeletion');
  await user.save(null, MASTER);
  return {__type: 'Object', className: '_User', ...user.toJSON(), ...(deletionMarkedAt && {deletionMarkedAt})};
});

define('ChangeUsername', account, perHour(30), {username: Text(200)}, async request => {
  const {username} = request.params;
  await signedIn(request).save({username}, MASTER);
  return {username};
});

define('MarkUserForDeletion', account, perMinute(30), LOGIN, request => withPassword(request, async (user, password) => {
  if (signedIn(request).id !== user.id) throw wrongLogin();
  await Parse.User.verifyPassword(user.get('username'), password);
  await user.save({deletionMarkedAt: new Date()}, MASTER);
  return true;
}));

// ---- Administrators

const VISIT_LASTS = HOUR;

define('AdminImpersonatePlayer', administrator, perMinute(30), {email: Maybe(Text(200)), username: Maybe(Text(200)), reason: Text(200)}, async ({params}, admin) => {
  const player = await findUser(params.email ?? params.username ?? wrong('Whose account?'));
  if (!player) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'There is no such player.');
  console.log('impersonation', admin.id, player.id, JSON.stringify(params.reason));
  const sessionToken = (await Parse.User.loginAs(player.id)).getSessionToken();
  const [{id}] = await sql('UPDATE "_Session" SET "expiresAt" = $1 WHERE "sessionToken" = $2 RETURNING "objectId" AS id', [new Date(Date.now() + VISIT_LASTS), sessionToken]);
  await admin.save({visits: [id, ...(await admin.fetch(MASTER)).get('visits') ?? []].slice(0, 30)}, MASTER);
  return {sessionToken};
});

define('AdminEndImpersonation', administrator, perMinute(30), {sessionToken: Text(200)}, async ({params: {sessionToken}}) => {
  await sql('DELETE FROM "_Session" WHERE "sessionToken" = $1', [sessionToken]);
  return true;
});

// An administrator who is none any more loses the sessions by which they looked into others' accounts.
const endVisits = admin => sql('DELETE FROM "_Session" WHERE "objectId" = ANY($1)', [admin.get('visits') ?? []]);

module.exports = {LONGEST_PASSWORD, findUser, guesserOf};
