const {MASTER, optionalText, texts, isOwner} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Text, Words, Decimal, Count, Flag, Moment, Maybe, List, PAGE} = require('./forms');
const {findAll, page, sortedBy, mentions} = require('./records');
const {manages, present} = require('./levels');

const HOUR = 3600 * 1000;
const ANY_TEMPLATE = 4;
const ALL_MODES = 5;  // asking for so many means any, also those that have no filter

const publishedAt = level => level.get('PublishedAt') ?? level.createdAt;
// Stars count for more the more of them there are: each level begins with two votes of three stars.
const ranked = level => (level.get('AverageRating') * level.get('RatingCount') + 6) / (level.get('RatingCount') + 2) + Math.log10(1 + level.get('HighestPlayCount'));
const WORTH = {
  AverageRating: level => level.get('AverageRating'),
  HighestPlayCount: level => level.get('HighestPlayCount'),
  createdAt: level => level.createdAt,
  updatedAt: level => level.updatedAt,
  Ranked: ranked,
};

// A filter of 1 wants it so, of -1 not so.
const passes = (filter, isSo) => !filter || (filter > 0) === Boolean(isSo);

function fits(request, level) {
  const {filterOwner, publishedOnly, hiddenOnly, filterTemplate, minTime, sortColumnName} = request.params;
  const modes = texts(request, 'gameModes'), scripts = optionalText(request, 'scriptFilter').split('+');
  const script = optionalText(request, 'communityScriptId'), template = level.get('TemplateSetting');
  const isListed = level.get('IsPublished') && !level.get('IsHidden');
  return (filterOwner ? isOwner(request, level) : isListed || (!publishedOnly && manages(request, level))) &&
    passes(publishedOnly, level.get('IsPublished')) && passes(hiddenOnly, level.get('IsHidden')) &&
    (!(filterTemplate >= 0) || (filterTemplate === ANY_TEMPLATE ? template > 0 : template === filterTemplate)) &&
    (sortColumnName !== 'IsFeatured' || level.get('IsFeatured')) &&
    !(publishedAt(level) < minTime) &&
    texts(request, 'internalFilters').every(filter => level.get('INTERNAL_USE').includes(filter)) &&
    (modes.length >= ALL_MODES || Object.keys(level.get('GameModeData')).some(tag => modes.includes(tag.toUpperCase()))) &&
    (!scripts.includes('mode') || level.get('HasCustomMode')) && (!scripts.includes('mod') || level.get('HasMods')) &&
    (!script || [...level.get('ScriptedModeIds'), ...level.get('ModIds')].includes(script)) &&
    mentions(request, level.get('Name'), level.get('Owner')?.get('username'));
}

const LIST = {
  ...PAGE, sortColumnName: Words(40), minTime: Maybe(Moment), minRating: Decimal, filterOwner: Flag, publishedOnly: Maybe(Count(-1, 1)), hiddenOnly: Maybe(Count(-1, 1)),
  filterTemplate: Count(-1, ANY_TEMPLATE), gameModes: List(30, Text(100)), internalFilters: List(30, Text(100)), communityScriptId: Words(40), scriptFilter: Words(40),
};

// `arrange` takes the levels that fit the request's filters, and gives those to show in their order.
function defineList(name, right, arrange, fixedParams = {}) {
  define(name, right, perMinute(120), LIST, async asked => {
    const request = {user: asked.user, params: {...asked.params, ...fixedParams}};
    const levels = (await findAll('PublishedLevel', {}, 'Owner')).filter(level => fits(request, level));
    return page(request, await arrange(levels, request), 'levels', level => present(request, level));
  });
}

defineList('GetLevels_v7', anybody, (levels, {params: {sortColumnName}}) =>
  sortedBy(levels, Object.hasOwn(WORTH, sortColumnName) ? WORTH[sortColumnName] : publishedAt));

defineList('GetLevelsFromUserFavorites_v5', account, async (levels, request) => {
  const favourites = (await request.user.fetch(MASTER)).get('favoriteLevels') ?? [];
  return sortedBy(levels.filter(level => favourites.includes(level.id)), level => favourites.indexOf(level.id));
});

defineList('GetRisingLevels', anybody, levels =>
  sortedBy(levels, level => (1 + level.get('HighestPlayCount')) / Math.ceil((Date.now() - publishedAt(level) + 1) / HOUR)), {publishedOnly: 1});

defineList('GetTopCreatorLevels', anybody, levels => {
  const plays = new Map();
  for (const level of levels) plays.set(level.get('Owner')?.id, (plays.get(level.get('Owner')?.id) ?? 0) + level.get('HighestPlayCount'));
  return sortedBy(levels, level => plays.get(level.get('Owner')?.id));
}, {publishedOnly: 1});

defineList('GetRandomLevels', anybody, (levels, {params}) => {
  const lots = new Map(levels.map(level => [level, Math.random()]));
  return sortedBy(levels.filter(level => !(level.get('AverageRating') < params.minRating)), level => lots.get(level)).slice(0, params.returnCount);
}, {publishedOnly: 1});
