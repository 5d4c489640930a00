const {MASTER, wrong, text, texts} = require('./checks');
const {define, account, perMinute, perHour} = require('./rights');
const {Text, Id, Words, OneOf, Flag, List} = require('./forms');

const FAVOURITES = ['favoriteLevels', 'favoriteAuthors', 'favoriteLevelGroups'];
const MOST_FAVOURITES = 1000;

// The column names a field of the user, which is then written with the master key.
function column(request) {
  const key = text(request, 'columnKey');
  if (!FAVOURITES.includes(key)) wrong('There are no such favourites.');
  return key;
}

define('VGCC_SetIsUserFavorite_v2', account, perMinute(120), {columnKey: OneOf(FAVOURITES), objectId: Id, value: Flag}, async request => {
  const user = request.user, key = column(request), id = text(request, 'objectId');
  if (request.params.value && user.get(key)?.length >= MOST_FAVOURITES) wrong('You have too many favourites.');
  if (request.params.value) user.addUnique(key, id);
  else user.remove(key, id);
  await user.save(null, MASTER);
  return true;
});

define('VGCC_GetIsUserFavorite', account, perMinute(300), {columnKey: OneOf(FAVOURITES), objectId: Id}, async request => {
  const user = await request.user.fetch(MASTER);
  return (user.get(column(request)) ?? []).includes(text(request, 'objectId'));
});

define('VGCC_ReportContent', account, perHour(30), {contentClassName: Text(100), objectId: Text(200), reportList: List(30, Words(100))}, async request => {
  const reasons = texts(request, 'reportList');
  if (!reasons.length) wrong('A report needs a reason.');
  await new Parse.Object('ContentReport').save({
    reporter: request.user,
    contentClassName: text(request, 'contentClassName'),
    contentId: text(request, 'objectId'),
    reasons,
  }, MASTER);
  return true;
});
