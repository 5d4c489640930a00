const {MASTER, signedIn, wrong, text, texts} = require('./checks');

const FAVOURITES = ['favoriteLevels', 'favoriteAuthors', 'favoriteLevelGroups'];
const MOST_FAVOURITES = 1000;

// The column names a field of the user, which is then written with the master key.
function column(request) {
  const key = text(request, 'columnKey');
  if (!FAVOURITES.includes(key)) wrong('There are no such favourites.');
  return key;
}

Parse.Cloud.define('VGCC_SetIsUserFavorite_v2', async request => {
  const user = signedIn(request), key = column(request), id = text(request, 'objectId');
  if (request.params.value && user.get(key)?.length >= MOST_FAVOURITES) wrong('You have too many favourites.');
  if (request.params.value) user.addUnique(key, id);
  else user.remove(key, id);
  await user.save(null, MASTER);
  return true;
});

Parse.Cloud.define('VGCC_GetIsUserFavorite', async request => {
  const user = await signedIn(request).fetch(MASTER);
  return (user.get(column(request)) ?? []).includes(text(request, 'objectId'));
});

Parse.Cloud.define('VGCC_ReportContent', async request => {
  const reasons = texts(request, 'reportList');
  if (!reasons.length) wrong('A report needs a reason.');
  await new Parse.Object('ContentReport').save({
    reporter: signedIn(request),
    contentClassName: text(request, 'contentClassName'),
    contentId: text(request, 'objectId'),
    reasons,
  }, MASTER);
  return true;
});
