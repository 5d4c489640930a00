// Lists of levels. PostgreSQL filters and sorts them, by the indexes in schema.js.
const {MASTER, isAdmin} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Text, Words, Decimal, Count, Flag, Moment, Maybe, List, PAGE} = require('./forms');
const {read, readPage, holding} = require('./records');
const {presentRead} = require('./levels');
const {order} = require('../schema');
const {sql} = require('../sql');

const ANY_TEMPLATE = 4;
const ALL_MODES = 5;  // the game sends this many modes when it wants any mode, also modes that have no filter
const MOST_MAKERS = 100;  // when names are searched, only this many makers are considered: those with the most plays

const LIST = {
  ...PAGE, sortColumnName: Words(40), minTime: Maybe(Moment), minRating: Decimal, filterOwner: Flag, publishedOnly: Maybe(Count(-1, 1)), hiddenOnly: Maybe(Count(-1, 1)),
  filterTemplate: Maybe(Count(-1, ANY_TEMPLATE)), gameModes: List(30, Text(100)), internalFilters: List(30, Text(100)), communityScriptId: Words(40), scriptFilter: Words(40),
};

const WORTH = {
  AverageRating: '"AverageRating"', HighestPlayCount: '"HighestPlayCount"', createdAt: '"createdAt"', updatedAt: '"updatedAt"', Ranked: order.ranked,
};

const IS_LISTED = '"IsPublished" AND NOT "IsHidden"';

// Levels that are almost unchanged templates are only shown in searches.
function visible(request, bind) {
  const {filterOwner, publishedOnly, search, withCopies} = request.params, listed = search.trim() || withCopies ? IS_LISTED : `${IS_LISTED} AND "IsCopy" IS NOT TRUE`;
  if (filterOwner) return `"Owner" = ${bind(request.user?.id ?? '')}`;
  if (publishedOnly || !request.user) return listed;
  return isAdmin(request) ? 'NOT ("IsHidden" AND "Owner" IS NULL)' : `(${listed} OR "Owner" = ${bind(request.user.id)})`;
}

// The condition for a yes-or-no filter: 1 wants the column to be true, -1 to be false, 0 accepts both.
const wanted = (filter, column) => filter > 0 ? column : filter < 0 ? `NOT ${column}` : undefined;

// The makers are looked up first, so PostgreSQL knows how few levels can match. Otherwise it reads all levels when nothing
// matches.
async function named(request, bind) {
  const words = request.params.search.trim();
  if (!words) return undefined;
  const like = holding(words);
  const makers = await sql(`SELECT "objectId" AS id FROM "_User" WHERE username ILIKE $1 ORDER BY "levelPlays" DESC NULLS LAST LIMIT ${MOST_MAKERS}`, [like]);
  return `("Name" ILIKE ${bind(like)} OR "Owner" = ANY(${bind(makers.map(one => one.id))}))`;
}

// The request's filters as an SQL condition. `bind` adds a value to the query, and returns its placeholder.
async function filter(request, bind) {
  const {publishedOnly, hiddenOnly, filterTemplate, minTime, sortColumnName, gameModes: modes, internalFilters: internal, communityScriptId: script} = request.params;
  const scripts = request.params.scriptFilter.split('+');
  return [
    visible(request, bind), wanted(publishedOnly, '"IsPublished"'), wanted(hiddenOnly, '"IsHidden"'),
    filterTemplate === ANY_TEMPLATE ? '"TemplateSetting" > 0' : filterTemplate >= 0 && `"TemplateSetting" = ${bind(filterTemplate)}`,
    sortColumnName === 'IsFeatured' && '"IsFeatured"',
    minTime > 0 && `${order.published} >= ${bind(new Date(Number(minTime)))}`,
    internal.length && `"INTERNAL_USE" ?& ${bind(internal)}`,
    modes.length < ALL_MODES && `"GameModeData" ?| ${bind(modes)}`,
    scripts.includes('mode') && '"HasCustomMode"', scripts.includes('mod') && '"HasMods"',
    script && `("ScriptedModeIds" ? ${bind(script)} OR "ModIds" ? ${bind(script)})`,
    await named(request, bind),
  ].filter(Boolean).join(' AND ');
}

// `arrange` gets `bind` as well, and says what stands before and behind the condition.
function defineList(name, right, arrange, fixedParams = {}) {
  define(name, right, perMinute(120), LIST, async asked => {
    const request = {user: asked.user, params: {...asked.params, ...fixedParams}}, values = [], bind = value => `$${values.push(value)}`;
    const {from = '', only = 'true', by} = await arrange(request, bind);
    const {records, next_page} = await readPage(request, 'PublishedLevel', `${from} WHERE ${await filter(request, bind)} AND ${only} ORDER BY ${by}, "createdAt" DESC`, values, 'Owner');
    return {levels: records.map(level => presentRead(request, level)), next_page};
  });
}

defineList('GetLevels_v7', anybody, ({params: {sortColumnName}}) => ({by: `${Object.hasOwn(WORTH, sortColumnName) ? WORTH[sortColumnName] : order.published} DESC`}));

defineList('GetLevelsFromUserFavorites_v5', account, async (request, bind) => {
  const favourites = bind((await request.user.fetch(MASTER)).get('favoriteLevels') ?? []);
  return {only: `"objectId" = ANY(${favourites})`, by: `array_position(${favourites}::text[], "objectId") DESC`};
}, {withCopies: true});

defineList('GetRisingLevels', anybody, () => ({by: `${order.risingLevel} DESC`}), {publishedOnly: 1});

defineList('GetTopCreatorLevels', anybody, () => ({
  from: 'JOIN (SELECT "objectId" AS maker, "levelPlays" FROM "_User") makers ON maker = "Owner"', by: '"levelPlays" DESC NULLS LAST, maker',
}), {publishedOnly: 1});

// Levels in an arbitrary but fixed order. Each answer begins at a random place in it.
define('GetRandomLevels', anybody, perMinute(120), LIST, async asked => {
  const request = {user: asked.user, params: {...asked.params, publishedOnly: 1}}, count = asked.params.returnCount;
  const start = Math.floor((Math.random() - 0.5) * 2 ** 32), {minRating} = request.params;
  const some = async (side, most) => {
    const values = [], bind = value => `$${values.push(value)}`;
    const isGood = minRating > 0 ? `"AverageRating" >= ${bind(minRating)}` : 'true';
    return read('PublishedLevel', `WHERE ${await filter(request, bind)} AND ${isGood} AND ${order.shuffled} ${side} ${bind(start)} ORDER BY ${order.shuffled} LIMIT ${most}`, values, 'Owner');
  };
  const levels = await some('>=', count);
  if (levels.length < count) levels.push(...await some('<', count - levels.length));
  return {levels: levels.map(level => presentRead(request, level)), next_page: null};
});
