const {MASTER, signedIn, text} = require('./checks');

const FAVOURITES = ['favoriteLevels', 'favoriteAuthors', 'favoriteLevelGroups'];

// The column names a field of the user, which is then written with the master key.
function column(request) {
  const key = text(request, 'columnKey');
  if (!FAVOURITES.includes(key)) throw new Parse.Error(Parse.Error.VALIDATION_ERROR, 'There are no such favourites.');
  return key;
}

Parse.Cloud.define('VGCC_SetIsUserFavorite_v2', async request => {
  const user = signedIn(request), key = column(request), id = text(request, 'objectId');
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
  const reasons = request.params.reportList;
  if (!Array.isArray(reasons) || !reasons.length) throw new Parse.Error(Parse.Error.VALIDATION_ERROR, 'A report needs a reason.');
  const report = new Parse.Object('ContentReport');
  report.setACL(new Parse.ACL());  // for the master key alone
  await report.save({
    reporter: signedIn(request),
    contentClassName: text(request, 'contentClassName'),
    contentId: text(request, 'objectId'),
    reasons: reasons.map(String),
  }, MASTER);
  return true;
});
