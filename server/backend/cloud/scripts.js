// Scripted game modes and mods. The game checks and confines a script before it runs it; here it is only text.
const {MASTER, signedIn, text, optionalText, texts, whole, isOwner} = require('./checks');
const {reserve, findAll, byId, owned, wire, page, sortedBy, mentions} = require('./records');

const SCRIPT = 'CommunityGameMode';
reserve(SCRIPT);

const maySee = (request, script) => script.get('IsPublished') || isOwner(request, script);

async function visibleScript(request) {
  const script = await byId(SCRIPT, text(request, 'objectId'));
  if (!maySee(request, script)) throw new Parse.Error(Parse.Error.OBJECT_NOT_FOUND, 'Object not found.');
  return script;
}

Parse.Cloud.define('SaveCommunityGameMode', async request => {
  const {objectId, kind, files, propertySchema, isPublished} = request.params;
  const script = objectId ? await owned(request, SCRIPT, text(request, 'objectId'))
    : new Parse.Object(SCRIPT, {Owner: signedIn(request), Kind: kind === 'mod' ? 'mod' : 'mode', Version: 0, UseCount: 0});
  await script.save({
    Name: text(request, 'name').slice(0, 100),
    Description: optionalText(request, 'description'),
    Source: text(request, 'source'),
    Scope: optionalText(request, 'scope', 100),
    Files: Object.entries(files ?? {}).map(([path, content]) => ({path, content: String(content)})),
    PropertySchema: (Array.isArray(propertySchema) ? propertySchema : []).map(entry =>
      ({key: String(entry?.key ?? ''), label: String(entry?.label ?? ''), type: String(entry?.type ?? ''), required: entry?.required === true})),
    Tags: texts(request, 'tags'),
    ApiVersion: whole(request, 'apiVersion'),
    AiTrucks: whole(request, 'aiTrucks'),
    IsPublished: isPublished === true,
    Version: script.get('Version') + 1,
  }, MASTER);
  return {objectId: script.id, version: script.get('Version')};
});

Parse.Cloud.define('GetCommunityGameMode', async request => wire(await visibleScript(request)));

Parse.Cloud.define('GetCommunityGameModes', async request => {
  const owner = optionalText(request, 'filterOwner');
  const scripts = (await findAll(SCRIPT, {Kind: text(request, 'kind')}, 'Owner')).filter(script =>
    (owner ? script.get('Owner')?.id === owner && maySee(request, script) : script.get('IsPublished')) &&
    script.get('ApiVersion') <= whole(request, 'apiVersion') && mentions(request, script.get('Name'), ...script.get('Tags')));
  return page(request, sortedBy(scripts, script => request.params.sortBy === 'popular' ? script.get('UseCount') : script.updatedAt), 'modes');
});

Parse.Cloud.define('GetCommunityGameModeLatestVersions', async request => {
  const ids = texts(request, 'objectIds');
  const scripts = (await findAll(SCRIPT)).filter(script => ids.includes(script.id) && maySee(request, script));
  return {versions: Object.fromEntries(scripts.map(script => [script.id, {version: script.get('Version')}]))};
});

Parse.Cloud.define('SetCommunityGameModePublic', async request => {
  const script = await owned(request, SCRIPT, text(request, 'objectId'));
  await script.save({IsPublished: request.params.isPublic === true}, MASTER);
  return {isPublic: script.get('IsPublished')};
});

Parse.Cloud.define('IncrementGameModeUsed', async request => {
  signedIn(request);
  const script = await (await visibleScript(request)).increment('UseCount').save(null, MASTER);
  return {useCount: script.get('UseCount')};
});
