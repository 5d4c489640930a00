const {DAY, MODES, level, text} = require('../evening');

module.exports = async ({evening, anna, ben, eve, nobody, later}) => {
  const all = {returnCount: 20, gameModes: MODES};
  ben.watches('GetLevels_v7', all), anna.watches('GetLevels_v7', {...all, filterOwner: true});

  const pictures = words => ({thumbnailBytes: text(`small ${words}`), screenshotBytes: text(words)});
  const save = async (name, more) => (await anna('SaveLevel_v6', level(name, more))).level.objectId;
  const canyon = await save('Canyon', {description: 'Deep', revisionText: 'A draft', isPublished: false, ...pictures('sand')});
  ben.watches('GetLevel_v3', {level: canyon}), ben.watches('GetRevisions', {level: canyon, levelEditorVersion: 9}), ben.watches('GetLastPublishedLevelRevision', {level: canyon, levelEditorVersion: 9});
  await anna.only('SaveLevel_v6', level('Canyon', {level: canyon, revisionText: 'First', levelEditorVersion: 7, ...pictures('rocks')}));
  await save('Gorge', {level: canyon, description: 'Deeper', revisionText: 'Another draft', isPublished: false, gameModeData: {DRAGRACE: 1}, ...pictures('water')});
  await save('Canyon by night', {level: canyon, revisionText: 'Second', gameModeData: {FREESTYLE: 1, DRAGRACE: 1}});
  await anna('GetRevisions', {level: canyon, levelEditorVersion: 9, limit: 2}), await anna('GetRevisions', {level: canyon, levelEditorVersion: 9, limit: 2, skip: 2});
  await ben('GetRevisions', {level: canyon, levelEditorVersion: 6});

  // Others rate it
  const review = (who, rating, words) => who('ReviewLevel_v3', {level: canyon, rating, review: words}), reviews = {level: canyon, count: 2};
  anna.watches('GetAndCountLevelReviews_v2', {level: canyon, count: 9});
  await review(anna, 5, 'Mine'), await review(nobody, 1, 'Bad'), await review(ben, 4, 'Steep'), await review(eve, 1, 'Boring'), await review(ben, 5, 'I like it now');
  const carl = await evening.join('Carl', true);
  await review(carl, 3, 'Fair');
  await ben('GetLevelReviewByUser', {level: canyon}), await anna('GetLevelReviews_v2', reviews), await anna('GetLevelReviews_v2', {...reviews, page: 1}), await anna('CountLevelReviews_v2', {level: canyon});

  // Lists
  const quarry = await save('Quarry', {gameModeData: {DRAGRACE: 1}, similarityToBase: 0.99, baseLevel: canyon, baseLevelCredits: 'Anna'});
  const star = (objectId, value) => ben('VGCC_SetIsUserFavorite_v2', {columnKey: 'favoriteLevels', objectId, value});
  await star(canyon, true), await star(quarry, true), await ben('GetLevelsFromUserFavorites_v5', all), await star(quarry, false), await ben('GetLevelsFromUserFavorites_v5', all);
  for (const more of [{search: 'anna'}, {search: 'QUARRY'}, {gameModes: ['DRAGRACE', 'SCRIPTED']}, {sortColumnName: 'AverageRating'}, {returnCount: 1}, {returnCount: 1, pgToken: '1'}]) await eve('GetLevels_v7', {...all, ...more});
  for (const name of ['Quarry', 'Another']) await eve('GetLevelFromName_v3', {name});
  for (const name of ['GetRisingLevels', 'GetTopCreatorLevels', 'GetRandomLevels']) await eve(name, all);

  // Only who made it, and administrators, may change it
  for (const isHidden of [true, false]) await anna.only('SetLevelHidden_v3', {level: canyon, isHidden});
  await anna('SetFeaturedLevel_v3', {level: canyon, isFeatured: true}), await anna('SetFeaturedTemplate', {level: canyon, isFeaturedTemplate: true});
  await carl.only('SetFeaturedLevel_v3', {level: canyon, isFeatured: true}), await carl.only('SetFeaturedTemplate', {level: canyon, isFeaturedTemplate: true});
  await eve('GetLevels_v7', {...all, sortColumnName: 'IsFeatured'}), await carl('SetFeaturedLevel_v3', {level: canyon, isFeatured: false});

  await later(DAY);
  await anna.only('DeleteLevel_v3', {level: quarry}), await anna('DeleteLevel_v3', {level: quarry});
  await save('Quarry', {level: quarry});
  await anna('DeleteLevel_v3', {level: canyon});
};
