const {MASTER, wrong} = require('./checks');
const {define, account, perMinute, perHour} = require('./rights');
const {Text, Id, Words, OneOf, Flag, List} = require('./forms');
const {inTurn} = require('./records');

// Fields of the user, which are written with the master key.
const FAVOURITES = ['favoriteLevels', 'favoriteAuthors', 'favoriteLevelGroups'];
const MOST_FAVOURITES = 1000;

define('VGCC_SetIsUserFavorite_v2', account, perMinute(120), {columnKey: OneOf(FAVOURITES), objectId: Id, value: Flag}, async request => {
  const {user, params: {columnKey: key, objectId: id, value: isOne}} = request;
  await inTurn(`favourites ${user.id}`, async () => {
    const known = (await user.fetch(MASTER)).get(key) ?? [], others = known.filter(one => one !== id);
    if (isOne && known.length >= MOST_FAVOURITES) wrong('You have too many favourites.');
    // The latest stand at the end. The protocol's own way to add one would mix them up.
    if (isOne !== known.includes(id)) await user.save({[key]: isOne ? [...known, id] : others}, MASTER);
  });
  return true;
});

define('VGCC_GetIsUserFavorite', account, perMinute(300), {columnKey: OneOf(FAVOURITES), objectId: Id}, async request => {
  const user = await request.user.fetch(MASTER);
  return (user.get(request.params.columnKey) ?? []).includes(request.params.objectId);
});

define('VGCC_ReportContent', account, perHour(30), {contentClassName: Text(100), objectId: Text(200), reportList: List(30, Words(100))}, async request => {
  const reasons = request.params.reportList;
  if (!reasons.length) wrong('A report needs a reason.');
  await new Parse.Object('ContentReport').save({
    reporter: request.user,
    contentClassName: request.params.contentClassName,
    contentId: request.params.objectId,
    reasons,
  }, MASTER);
  return true;
});
