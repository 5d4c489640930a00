// Social points, which unlock parts for trucks. The server can't check what a player did elsewhere, so there is a limit to
// how much they can claim. What they did on this server is known, and waits for them in `unclaimedSocialPoints`.
const {MASTER, wrong, refuse} = require('./checks');
const {define, account, perMinute} = require('./rights');
const {Text, Whole} = require('./forms');
const {findOne, inTurn} = require('./records');
const {Shared, isAlive} = require('../shared');

const SHARED_POINTS = [1, 2, 3], ONE_TIME_POINTS = 5, FRIEND_POINTS = 5;
const PAUSE = 2 * 60 * 1000, MOST_IN_PAUSE = 4;  // a player's first three photos count at once
const GRANTS = {publishedLevel: 5, sharedReplay: 3, reviewedLevel: 2};  // each once a day
const DAY = 24 * 3600 * 1000;

// `change` gets the present record, and returns the fields to change, or nothing.
const changeAccount = (user, change) => inTurn(`points ${user.id}`, async () => {
  await user.fetch(MASTER);
  const fields = change(user);
  if (fields) await user.save(fields, MASTER);
  return fields?.claimedSocialPoints;
});
const plus = (user, points) => ({claimedSocialPoints: (user.get('claimedSocialPoints') ?? 0) + points});

const lastClaims = new Shared('claims', PAUSE);  // the times of the latest claims, by the user's id
define('IncreaseClaimedSocialPoints', account, perMinute(30), {claimedSocialPointsToAdd: Whole}, async request => {
  const user = request.user, points = request.params.claimedSocialPointsToAdd;
  if (!SHARED_POINTS.includes(points)) wrong('There is no such reward.');
  await inTurn(`claims ${user.id}`, async () => {
    const recent = (await lastClaims.get(user.id) ?? []).filter(time => isAlive(time + PAUSE, PAUSE));
    if (recent.length >= MOST_IN_PAUSE) refuse('That was claimed just now.');
    await lastClaims.set(user.id, [...recent, Date.now()]);
  });
  return changeAccount(user, now => plus(now, points));
});

function defineOnce(name, field) {
  define(name, account, perMinute(30), {}, async request =>
    await changeAccount(request.user, now => now.get(field) ? undefined : {...plus(now, ONE_TIME_POINTS), [field]: true}) ?? -1);
}
defineOnce('ClaimJoinGroupReward', 'hasClaimedJoinGroupReward');
defineOnce('ClaimRateAppReward', 'hasClaimedRateAppReward');

define('ClaimUnclaimedSocialPoints', account, perMinute(30), {}, request =>
  changeAccount(request.user, now => ({...plus(now, now.get('unclaimedSocialPoints') ?? 0), unclaimedSocialPoints: 0})));

// Players who came because a friend invited them can name that friend, once. The friend's account must be older, so two
// players can't thank each other.
define('ThankFriend', account, perMinute(5), {username: Text(60)}, async request => {
  const {user} = request, friend = await findOne('_User', {loginName: request.params.username.trim().toLowerCase()});
  if (!friend) wrong('Nobody of this name plays here.');
  if (friend.createdAt >= user.createdAt) refuse('Only a friend who was here before you can have invited you.');
  await changeAccount(user, now => now.get('invitedBy') ? refuse('You have named a friend already.') : {invitedBy: friend.id});
  await changeAccount(friend, now => ({unclaimedSocialPoints: (now.get('unclaimedSocialPoints') ?? 0) + FRIEND_POINTS}));
});

// Gives points for what the player has just done. An error here never makes that action fail.
async function grant(user, deed) {
  const today = Math.floor(Date.now() / DAY);
  await changeAccount(user, now => {
    const grants = now.get('pointGrants') ?? {};
    if (grants[deed] === today) return undefined;
    return {unclaimedSocialPoints: (now.get('unclaimedSocialPoints') ?? 0) + GRANTS[deed], pointGrants: {...grants, [deed]: today}};
  }).catch(() => {});
}

module.exports = {grant};
