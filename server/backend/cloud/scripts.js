// Scripted game modes and mods. This server only stores their text. The game checks a script and restricts what it can do.
const {randomUUID} = require('node:crypto');
const {isDeepStrictEqual} = require('node:util');
const fs = require('node:fs/promises');
const path = require('node:path');
const {MASTER, wrong, isOwner} = require('./checks');
const {define, anybody, account, ownerOf, ownerOrMaker, perMinute} = require('./rights');
const {cut, Text, Id, Words, OneOf, Whole, Flag, Maybe, List, Table, PAGE} = require('./forms');
const {read, byId, findAll, needPlace, inTurn, wire, firstOf, holding} = require('./records');
const {makesPopular} = require('./tries');
const {need: needShare} = require('../ledger');
const {EDITION, mayReplace} = require('./lineage');
const {sql} = require('../sql');

const SCRIPT = 'CommunityGameMode';
const MOST_SCRIPTS = 300;  // of one player
const AT_A_TIME = 5, LONGEST_PAGE = 1_000_000;
const MOST_FILES = 100, MOST_PROPERTIES = 100, LONGEST_TEXT = 500_000;  // of one script, with all its files

const maySee = (request, script) => script.get('IsPublished') || isOwner(request, script);

async function visibleScript(request) {
  const script = await byId(SCRIPT, request.params.objectId);
  if (!maySee(request, script)) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'Object not found.');
  return script;
}

function filesIn({files}) {
  const list = Object.entries(files).map(([path, content]) => ({path, content}));
  const length = list.reduce((sum, {path, content}) => sum + path.length + content.length, 0);
  return length > LONGEST_TEXT ? wrong('The files are too large.') : list;
}

const FORM = {
  objectId: Maybe(Id), ownId: Words(40), ...EDITION, kind: Words(10), name: Text(200), description: Words(2000), source: Text(LONGEST_TEXT), scope: Words(100), files: Table(MOST_FILES, Words(LONGEST_TEXT)),
  propertySchema: List(MOST_PROPERTIES, {key: Words(200), label: Words(200), type: Words(200), required: Flag}),
  tags: List(30, Words(100)), apiVersion: Whole, aiTrucks: Whole, isPublished: Flag,
};

const editionOf = script => script.get('edition') ?? String(script.get('Version'));
const isSame = (script, {params}) => isDeepStrictEqual(
  ['Source', 'Scope', 'AiTrucks', 'Files'].map(field => script.get(field)), [params.source, params.scope, params.aiTrucks, filesIn(params)]);

// The script that an upload without `objectId` changes. `ownId` is the id that the player's machine gave to the script. If the
// answer to its first upload was lost, the next one finds the script by it. So does the first upload from an older copy of the
// level. An older game can't ask its player then, so it makes another script.
async function uploadedBefore(request) {
  const {user: Owner, params: {ownId, basedOn}} = request, made = ownId ? await findAll(SCRIPT, {Owner, ownId}) : [];
  return basedOn === undefined ? made.find(script => isSame(script, request)) : made[0];
}

// `edition` changes with each upload, and tells machines which one the server has: see uploads.js.
define('SaveCommunityGameMode', ownerOrMaker(SCRIPT, 'objectId'), perMinute(60), FORM, (request, asked) => inTurn(`save ${request.user.id}`, async () => {
  const {ownId, edition, kind, name, description, source, scope, propertySchema, tags, apiVersion, aiTrucks, isPublished} = request.params, Owner = request.user;
  const known = await asked?.fetch(MASTER) ?? await uploadedBefore(request);
  if (known && edition && edition === known.get('edition')) return {objectId: known.id, version: known.get('Version')};
  if (known && !mayReplace(editionOf(known), request.params)) return {objectId: known.id, changedSince: true};
  if (!known) await needPlace(SCRIPT, {Owner}, MOST_SCRIPTS, 'Update one instead.');
  const files = filesIn(request.params), lengthOf = (text = '', all = []) => text.length + JSON.stringify(all).length;
  await needShare('others', lengthOf(source, files) - lengthOf(known?.get('Source'), known?.get('Files')));
  const script = known ?? new Parse.Object(SCRIPT, {Owner, ownId, Kind: kind === 'mod' ? 'mod' : 'mode', Version: 0, UseCount: 0});
  await script.save({
    Name: cut(name, 100),
    Description: description,
    Source: source,
    Scope: scope,
    Files: files,
    PropertySchema: propertySchema,
    Tags: tags,
    ApiVersion: apiVersion,
    AiTrucks: aiTrucks,
    IsPublished: isPublished,
    Version: script.get('Version') + 1,
    edition: edition || randomUUID(),
  }, MASTER);
  return {objectId: script.id, version: script.get('Version')};
}));

define('GetCommunityGameMode', anybody, perMinute(300), {objectId: Id}, async request => wire(await visibleScript(request)));

define('GetCommunityGameModes', anybody, perMinute(120), {...PAGE, kind: OneOf(['mode', 'mod']), filterOwner: Words(40), apiVersion: Whole, sortBy: Words(40)}, async request => {
  const {kind, apiVersion, filterOwner: owner, sortBy, search, returnCount: count} = request.params;
  const first = firstOf(request), isOwn = owner && owner === request.user?.id;
  const listed = await sql(`
    SELECT "objectId" AS id FROM "${SCRIPT}"
    WHERE "Kind" = $1 AND "ApiVersion" <= $2 AND ${isOwn ? 'true' : '"IsPublished"'} AND ($3 = '' OR "Owner" = $3) AND ($4 = '%%' OR "Name" ILIKE $4 OR "Tags"::text ILIKE $4)
    ORDER BY ${sortBy === 'popular' ? '"UseCount"' : '"updatedAt"'} DESC, "createdAt" DESC OFFSET ${first} LIMIT ${count + 1}`,
                            [kind, apiVersion, owner, holding(search)]);
  return withTexts(listed.slice(0, count).map(one => one.id), first, listed.length > count ? String(first + count) : null);
});

// Scripts can be long, so a page may end early.
async function withTexts(ids, first, next) {
  const modes = [];
  for (let at = 0, length = 0; at < ids.length; at += AT_A_TIME) {
    if (length > LONGEST_PAGE) return {modes, next_page: String(first + at)};
    const some = ids.slice(at, at + AT_A_TIME), complete = await read(SCRIPT, 'WHERE "objectId" = ANY($1)', [some], 'Owner');
    modes.push(...some.map(id => complete.find(script => script.objectId === id)).filter(Boolean));
    length = JSON.stringify(modes).length;
  }
  return {modes, next_page: next};
}

define('GetCommunityGameModeLatestVersions', anybody, perMinute(120), {objectIds: List(100, Id)}, async request => {
  const scripts = await sql(`SELECT "objectId" AS id, "Version" AS version FROM "${SCRIPT}" WHERE "objectId" = ANY($1) AND ("IsPublished" OR "Owner" = $2)`,
                            [request.params.objectIds, request.user?.id]);
  return {versions: Object.fromEntries(scripts.map(({id, version}) => [id, {version}]))};
});

define('SetCommunityGameModePublic', ownerOf(SCRIPT, 'objectId'), perMinute(60), {objectId: Id, isPublic: Flag}, async (request, script) => {
  await script.save({IsPublished: request.params.isPublic}, MASTER);
  return {isPublic: script.get('IsPublished')};
});

// Written in SQL, since using a script must not change its `updatedAt`.
define('IncrementGameModeUsed', account, perMinute(60), {objectId: Id}, async request => {
  const {id} = await visibleScript(request);
  const [{useCount}] = await sql(`UPDATE "${SCRIPT}" SET "UseCount" = "UseCount" + $2 WHERE "objectId" = $1 RETURNING "UseCount" AS "useCount"`, [id, Number(makesPopular(id, request))]);
  return {useCount};
});

const SHIPPED = path.join(__dirname, '../../../content/ScriptTemplates');

async function shippedTemplates() {
  const read = name => fs.readFile(path.join(SHIPPED, name), 'utf8');
  const withTexts = async template => ({
    ...template,
    source: await read(`${template.key}.txt`),
    files: await Promise.all((template.files ?? []).map(async name => ({path: name, content: await read(`${template.key}/${name}.txt`)}))),
  });
  return Promise.all(JSON.parse(await read('catalog.json')).map(withTexts));
}

// The templates for new scripts. If the operator has put some into the backend's folder, they are sent together with the
// game's own. Otherwise the answer is empty, and the game uses its own.
define('GetScriptTemplates', anybody, perMinute(60), {}, async () => {
  const own = JSON.parse(await fs.readFile('script_templates.json', 'utf8').catch(() => '[]'));
  if (!own.length) return [];
  const all = [...await shippedTemplates(), ...own];
  return [...new Map(all.map(template => [`${template.kind} ${template.key}`, template])).values()];
});
