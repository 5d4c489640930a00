// Tells a machine which of its player's leagues, scripts and packs of props this server has, and how far they have come. If the
// server was put back to an older state or set up anew, the machine sends the rest again.
const {define, account, perMinute} = require('./rights');
const {sql} = require('../sql');

const listed = (className, state, user) => sql(`SELECT "objectId" AS id, coalesce("ownId", '') AS "ownId", ${state} FROM "${className}" WHERE "Owner" = $1 ORDER BY "createdAt"`, [user.id]);

define('ListUploads', account, perMinute(60), {}, async ({user}) => ({
  SaveLevelGroup: await listed('LevelGroup', `coalesce(edition, '') AS state`, user),
  SaveCommunityGameMode: await listed('CommunityGameMode', `coalesce(edition, "Version"::text) AS state, "IsPublished" AS "isPublished"`, user),
  SaveCommunityLevelProp: await listed('CommunityLevelProp', 'coalesce(edition, "Name") AS state', user),
  deleted: (await user.fetch({useMasterKey: true})).get('deletedPacks') ?? [],
}));
