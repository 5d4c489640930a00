// All classes and fields that the database stores. The tables are made from this at each start, and can't change later: a
// class, field or type that is missing here can't be saved, not even by our own functions.

const {WORTH} = require('./cloud/scores');

// A field's type is one of these, or the class that it points to.
const TYPES = ['String', 'Number', 'Boolean', 'Date', 'Object', 'Array', 'File'];

const classes = {
  _User: {
    isAdmin: 'Boolean', visits: 'Array', prizeDays: 'Object', isAlpha: 'Boolean', loginName: 'String', lookName: 'String', smallLook: 'String', largeLook: 'String', loginEmail: 'String', places: 'Array', currentVersion: 'Number', utcOffsetMinutes: 'Number',
    deletionMarkedAt: 'Date',
    // When the player had asked for the deletion. Removed once the game has told them that the account stays.
    cancelledDeletion: 'Date',
    favoriteLevels: 'Array', favoriteAuthors: 'Array', favoriteLevelGroups: 'Array',
    joinedLevelGroups: 'Array',  // the codes of the private leagues that the player has joined
    claimedSocialPoints: 'Number', unclaimedSocialPoints: 'Number', hasClaimedJoinGroupReward: 'Boolean', hasClaimedRateAppReward: 'Boolean', pointGrants: 'Object', invitedBy: 'String',
    levelPlays: 'Number',  // plays of all levels that the player has made
    publishedBytes: 'Number',  // bytes of all levels that the player has published, including deleted ones
    savesFrom: 'String',  // the address from which the last of them was saved
    posterAssignments: 'Object', messagesReadUntil: 'Number', replayTerms: 'String', deletedReplays: 'Array', deletedLevels: 'Array', deletedPacks: 'Array', isBannedFromEvents: 'Boolean',
  },
  PublishedLevel: {
    Owner: '_User', ownId: 'String', Name: 'String', Description: 'String', Version: 'Number', PublishedAt: 'Date', MaxLevelEditor: 'Number',
    IsPublished: 'Boolean', IsHidden: 'Boolean', IsFeatured: 'Boolean', IsTemplate: 'Boolean', TemplateSetting: 'Number', IsCopy: 'Boolean', INTERNAL_USE: 'Array',
    Thumbnail: 'File', Screenshot: 'File', ThumbnailPublished: 'File', ScreenshotPublished: 'File',
    GameModes: 'Array', GameModeData: 'Object', ScriptedModeNames: 'Array', ScriptedModeIds: 'Array', HasCustomMode: 'Boolean',
    ModNames: 'Array', ModIds: 'Array', HasMods: 'Boolean', ScriptCredits: 'Array', BaseLevel: 'PublishedLevel', BaseLevelCredits: 'String', Draft: 'Object',
    AverageRating: 'Number', RatingCount: 'Number', HighestPlayCount: 'Number',
    SeasonalLeaderboard: 'Boolean', LeaderboardRollover: 'String', LeaderboardPeriodStart: 'Date',
  },
  Revision: {
    levelId: 'String', level: 'PublishedLevel', author: '_User', day: 'Number', timeslot: 'Number', isPublished: 'Boolean',
    revisionNumber: 'Number', revisionText: 'String', levelEditorVersion: 'Number', levelFile: 'File', binaryFile: 'File', binaryExists: 'Boolean', bytes: 'Number',
    state: 'String', past: 'String',
    isKept: 'Boolean', told: 'Object', picture: 'File',  // only of what a machine keeps in the account: see cloud/level_copies.js
  },
  Rating: {levelId: 'String', Level: 'PublishedLevel', User: '_User', Rating: 'Number', Review: 'String'},
  Leaderboards: {
    levelId: 'String', GameMode: 'String', period: 'Number', periodEnd: 'Number', cadence: 'String', user: '_User',
    drivenScore: 'Number',  // only of runs that came after their season, which LevelScore ranks: see cloud/boards.js
    LevelScore: 'Number', HorsePower: 'Number', TruckOID: 'Number', liveryId: 'String', bestCombo: 'Number', replayUrl: 'String',
  },
  LevelGroup: {
    Owner: '_User', ownId: 'String', groupName: 'String', displayName: 'String', description: 'String', published: 'Boolean', IsFeatured: 'Boolean', inviteCode: 'String',
    logo: 'File', collage: 'Array', tags: 'Array', levelIds: 'Array', gameModes: 'Array', revisionIds: 'Array', mechanicalFailures: 'Boolean', plays: 'Number', listedAt: 'Date',
    schedule: 'Array', next: 'Object', earlierOrders: 'Array', began: 'Object', wasJoined: 'Boolean', edition: 'String',
    // Only in older leagues, which have no schedule.
    excludeFromRotation: 'Boolean', rotationPeriodDays: 'Number', rotationAnchor: 'Date',
  },
  LevelGroupLeaderboards: {
    leagueId: 'String', place: 'String', rotationStart: 'Number', GameMode: 'String', user: '_User', scoredAt: 'Number',
    LevelScore: 'Number', HorsePower: 'Number', TruckOID: 'Number', liveryId: 'String', bestCombo: 'Number', replayUrl: 'String',
  },
  LevelGroupProgress: {
    leagueId: 'String', rotationStart: 'Number', user: '_User', places: 'Object', skips: 'Number', runs: 'Array', scoredAt: 'Number', claimed: 'Boolean', claimId: 'String', rank: 'Number',
    hadRival: 'Boolean',  // a rival who has deleted their account since. Prizes need a rival
  },
  LevelGroupPost: {leagueId: 'String', rotationStart: 'Number', author: '_User', message: 'String', reactions: 'Object', change: 'Object'},
  CommunityLevelProp: {
    Owner: '_User', ownId: 'String', edition: 'String', Name: 'String', Data: 'File', Screenshot: 'File', CameraOffset: 'Object', CameraRotation: 'Object', CameraFOV: 'Number',
  },
  CommunityGameMode: {
    Owner: '_User', ownId: 'String', Name: 'String', Description: 'String', Kind: 'String', Version: 'Number', edition: 'String', UseCount: 'Number', IsPublished: 'Boolean',
    Source: 'String', Files: 'Array', Scope: 'String', PropertySchema: 'Array', Tags: 'Array', ApiVersion: 'Number', AiTrucks: 'Number',
  },
  Replay: {
    user: '_User', ownId: 'String', replayFile: 'File', thumbnail: 'File', pinned: 'Boolean', exported: 'Boolean', code: 'String', sharedAt: 'Number', views: 'Number',
    gameMode: 'String', levelKind: 'String', levelKey: 'String', levelName: 'String', publishedLevelId: 'String', revision: 'String', appVersion: 'String',
    formatVersion: 'Number', durationSec: 'Number', highlightScore: 'Number', score: 'Number', bestCombo: 'Number', highestJump: 'Number',
    biggestDamage: 'Number', highlights: 'Array', truckNames: 'Array',
    name: 'String', by: 'String', levelFile: 'File',
  },
  JoinCode: {user: '_User', joinCode: 'String', machine: 'String'},
  UserLiveryTruck: {
    user: '_User', ownId: 'String', templateOID: 'Number', eventObjectId: 'String', truckName: 'String', rewardBlobBase64: 'String', state: 'File',
    moderationStatus: 'String', moderationReason: 'String', sender: 'String', sending: 'Number',
  },
  ZOZizizaEvent: {
    user: '_User', status: 'String', userPrompt: 'String', promptType: 'String', prefabName: 'String', truckName: 'String', liveryObjectId: 'String',
    resultFileJpg: 'File', resultFilePng: 'File', resultFileKtx2: 'File', resultFileThumb: 'File', iconFile: 'File', iconFileHd: 'File', iconFileAdmin: 'File',
    truckSnapshotHash: 'String', parentEvent: 'String', editPrompt: 'String', disabledToggles: 'Array', archivedAt: 'Date', moderationStatus: 'String', moderationReason: 'String',
    unknownWords: 'Array',  // words of the prompt that the painter doesn't know
    broughtAs: 'String',  // the picture's id at the server that it comes from, if that was another one
  },
  AIGenericEvent: {
    user: '_User', status: 'String', targetKey: 'String', userPrompt: 'String', maskKey: 'String', truckName: 'String', selectedPills: 'Object',
    resultImage: 'File', resultImageKtx2: 'File', resultImageThumb: 'File', resultSticker: 'File', resultAudio: 'File', durationSeconds: 'Number', transparentDebug: 'Object', unknownWords: 'Array',
    broughtAs: 'String',
  },
  AITextureEvent: {user: '_User', tag: 'String', userPrompt: 'String', resultFile: 'File', iconFile: 'File', broughtAs: 'String'},
  ModerationNotice: {user: '_User', eventId: 'String', truckName: 'String', moderationReason: 'String', acknowledged: 'Boolean'},
  EventRecord: {user: '_User', EventType: 'String', BestScore: 'Number', liveryId: 'String'},
  EventWin: {user: '_User', EventType: 'String', liveryId: 'String'},
  Ban: {scope: 'String', user: '_User', by: '_User', reason: 'String', until: 'Date'},
  BuildWorld: {
    Owner: '_User', name: 'String', baseLevelId: 'String', baseLevelName: 'String', maxPlayers: 'Number', listed: 'Boolean',
    passwordSalt: 'String', passwordHash: 'String', revision: 'Number', state: 'File', additions: 'File', added: 'Number', size: 'Number', isShared: 'Boolean', plotAssignments: 'Object', screenshot: 'File',
    presence: 'Array', trusted: 'Array', admitted: 'Array', guests: 'Array',
    level: 'PublishedLevel', isInherited: 'Boolean', closed: 'Boolean', restores: 'Number', buildingDisabled: 'Boolean', noBuildDuringEvents: 'Boolean',
    destroyAt: 'Date',  // only in older worlds, which were closed before the field `closed` existed
    foundedFrom: 'String',  // stands for the address from which it was founded
  },
  BuildPlot: {
    worldId: 'String', plotId: 'String', bounds: 'Object', assigned: '_User', maxObjects: 'Number', objectCount: 'Number', revision: 'Number',
    state: 'File', additions: 'File', added: 'Number', size: 'Number', isShared: 'Boolean', savedAt: 'Number', deletedAt: 'Date',
    visited: 'Boolean',  // whether the player whose plot it is has been in this world. Older plots don't say, and count as visited
  },
  // An earlier state of a plot, to which it can be put back.
  BuildPlotState: {plot: 'BuildPlot', state: 'File', additions: 'File', added: 'Number', size: 'Number', revision: 'Number', objectCount: 'Number', since: 'Number'},
  BuildCheckpoint: {worldId: 'String', label: 'String', kind: 'String', frameRevision: 'Number', plotCount: 'Number', plots: 'Array', state: 'File', additions: 'File', added: 'Number', size: 'Number'},
  BuildReport: {worldId: 'String', reported: '_User', reporter: '_User', sentFrom: 'String', reason: 'String', context: 'String', resolved: 'Boolean'},
  SavedGame: {user: '_User', name: 'String', data: 'File', picture: 'File', savedAt: 'Number', career: 'Object', past: 'String'},
  FacebookScreenshot: {user: '_User', image: 'File'},
  // The operator can write these by hand, too.
  Message: {to: '_User', type: 'String', body: 'String', from: 'String', data: 'Object', read: 'Boolean'},
  ContentReport: {reporter: '_User', contentClassName: 'String', contentId: 'String', reasons: 'Array'},
  // Bytes of levels whose makers have deleted their accounts. They still count for the address: see cloud/kept.js.
  LeftLevels: {address: 'String', bytes: 'Number'},
  // For whom each file is kept. Its id is the random part of the file's name: see ledger.js.
  KeptFile: {owner: 'String', place: 'String', kind: 'String', bytes: 'Number'},
  GameSettings: {Key: 'String', Value: 'String'},  // written by hand, with the master key
};

// The expressions by which lists are sorted and searched. The indexes below store their values, so PostgreSQL only computes
// them when a record changes. A query must contain the same expression, or it doesn't use the index.
const order = {
  published: 'coalesce("PublishedAt", "createdAt")',
  // The rating is weighted by the number of votes: each level starts with two votes of three stars.
  ranked: '(("AverageRating" * "RatingCount" + 6) / ("RatingCount" + 2) + log(1 + "HighestPlayCount"))',
  // New levels have an advantage: to rank equally, a level that is a week older needs twice the plays.
  risingLevel: '(log(1 + "HighestPlayCount") / log(2) + extract(epoch from coalesce("PublishedAt", "createdAt") at time zone \'UTC\') / 604800)',
  risingLeague: '(log(1 + plays) / log(2) + extract(epoch from coalesce("listedAt", "createdAt") at time zone \'UTC\') / 604800)',
  shuffled: 'hashtext("objectId")',
  run: WORTH,
  leagueWords: `(coalesce("displayName", '') || ' ' || coalesce("groupName", '') || ' ' || coalesce(tags::text, ''))`,
};

// [class, the SQL behind CREATE INDEX … ON class]. Missing indexes are created at the next start, and those that are removed
// here are dropped. A third element makes the index unique: the second player who wants the same value reads that it is
// taken.
const indexes = [
  ['_Session', '("sessionToken")'],
  ['_Session', '("user")'],
  ['_User', '("loginName")'],
  ['_User', '("lookName")', 'username'],
  ['_User', '("smallLook")', 'username'],
  ['_User', '("largeLook")', 'username'],
  ['_User', '("loginEmail")', 'email'],
  ['_User', '("levelPlays" DESC NULLS LAST)'],
  ['_User', 'USING gin (username gin_trgm_ops)'],
  ['_User', '("savesFrom")'],
  ['_User', '("deletionMarkedAt") WHERE "deletionMarkedAt" IS NOT NULL'],

  ...['"AverageRating"', '"HighestPlayCount"', '"updatedAt"', order.published, order.ranked, order.risingLevel].map(worth => ['PublishedLevel', `((${worth}) DESC, "createdAt" DESC)`]),
  ['PublishedLevel', '("createdAt" DESC)'],
  ['PublishedLevel', `((${order.shuffled}))`],
  ['PublishedLevel', '("Owner")'],
  ['PublishedLevel', '("Name", "HighestPlayCount" DESC, "createdAt" DESC)'],
  ['PublishedLevel', 'USING gin ("Name" gin_trgm_ops)'],
  ['PublishedLevel', 'USING gin ("GameModeData")'],
  ['PublishedLevel', 'USING gin ("ScriptedModeIds")'],
  ['PublishedLevel', 'USING gin ("ModIds")'],
  ['PublishedLevel', '("createdAt") WHERE "IsFeatured"'],
  ['PublishedLevel', '("TemplateSetting") WHERE "TemplateSetting" > 0'],
  ['PublishedLevel', '("createdAt") WHERE "HasCustomMode" OR "HasMods"'],
  ['Revision', '("levelId", "revisionNumber" DESC)'],
  ['Revision', '(author)'],
  ['LeftLevels', '(address)'],
  ['KeptFile', '(owner)'],
  ['KeptFile', '(place)'],
  ['Rating', '("levelId", "updatedAt" DESC)'],
  ['Rating', '("levelId", "Rating")'],
  ['Rating', '("User")'],

  ['Leaderboards', `("levelId", period, "GameMode", ${order.run}, "updatedAt")`],
  ['Leaderboards', '("user", "levelId")'],
  ['Leaderboards', '("liveryId")'],
  ['LevelGroup', `((${order.risingLeague}) DESC, "createdAt" DESC)`],
  ['LevelGroup', '(plays DESC, "createdAt" DESC)'],
  ['LevelGroup', `USING gin (${order.leagueWords} gin_trgm_ops)`],
  ['LevelGroup', `(((next ->> 'from')::float8)) WHERE next IS NOT NULL`],
  ['LevelGroup', '("Owner")'],
  ['LevelGroup', '("inviteCode")'],
  ['LevelGroupLeaderboards', `("leagueId", "rotationStart", place, "GameMode", ${order.run}, "scoredAt")`],
  ['LevelGroupLeaderboards', '("user", "leagueId")'],
  ['LevelGroupLeaderboards', '("liveryId")'],
  ['LevelGroupProgress', '("user", "leagueId")'],
  ['LevelGroupProgress', '("leagueId", "rotationStart", "scoredAt") WHERE "scoredAt" > 0'],
  ['LevelGroupPost', '("leagueId", "rotationStart", "createdAt" DESC)'],

  ['CommunityGameMode', '("Kind", "updatedAt" DESC)'],
  ['CommunityGameMode', '("Kind", "UseCount" DESC, "createdAt" DESC)'],
  ['CommunityGameMode', '("Owner")'],
  ['CommunityLevelProp', '("Owner")'],
  ['SavedGame', '("user")'],
  ['Message', '("to", "createdAt" DESC)'],
  ['Replay', '("user")'],
  ['Replay', '("code")'],
  ['Replay', '("sharedAt")'],
  ['UserLiveryTruck', '("user")'],
  ['UserLiveryTruck', '("eventObjectId")'],
  ['ZOZizizaEvent', '("user")'],
  ['ZOZizizaEvent', '("parentEvent")'],
  ['ZOZizizaEvent', '("createdAt" DESC)'],
  ['ZOZizizaEvent', '("archivedAt") WHERE "archivedAt" IS NOT NULL'],
  ...['ZOZizizaEvent', 'AIGenericEvent'].map(name => [name, `("updatedAt") WHERE status = 'running'`]),
  ['AIGenericEvent', '("user")'],
  ['AITextureEvent', '("user")'],
  ['ModerationNotice', '("user")'],
  ['FacebookScreenshot', '("user")'],
  ['JoinCode', '("joinCode")'],
  ['JoinCode', '("user")'],
  ['EventRecord', '("EventType", "BestScore" DESC, "updatedAt")'],
  ['EventRecord', '("user")'],
  ['EventRecord', '("liveryId")'],
  ['EventWin', '("user", "createdAt" DESC)'],
  ['EventWin', '("createdAt", "user")'],
  ['EventWin', '("liveryId")'],
  ['Ban', '(scope)'],
  ['BuildWorld', '("Owner")'],
  ['BuildWorld', '("updatedAt" DESC) WHERE listed'],
  ['BuildWorld', '("foundedFrom", "updatedAt") WHERE listed'],
  ['BuildWorld', 'USING gin (admitted)'],
  ['BuildPlot', '("worldId")'],
  ['BuildPlot', '(assigned)'],
  ['BuildPlotState', '(plot)'],
  ['BuildCheckpoint', '("worldId")'],
  ['BuildReport', '("worldId", "createdAt" DESC)'],
  ['BuildReport', '("createdAt" DESC)'],
];

// The game reads these classes without our functions, so everybody can read them. All others are only for the functions.
const open = ['GameSettings', 'ZOZizizaEvent', 'AIGenericEvent', 'AITextureEvent'];
// The protocol's special objects that players may send in records: none, since players write no records themselves.
const sendable = [];

// The fields of accounts that players may write themselves.
const playersOwn = ['username', 'password', 'email'];

const everybody = {'*': true};
const closed = {find: {}, count: {}, get: {}, create: {}, update: {}, delete: {}, addField: {}};

function rights(className) {
  // Users can change only their own record.
  if (className === '_User') return {...closed, get: everybody, create: everybody, update: everybody};
  return open.includes(className) ? {...closed, find: everybody, get: everybody} : closed;
}

const definitions = () => Object.entries(classes).map(([className, fields]) => ({
  className,
  fields: Object.fromEntries(Object.entries(fields).map(([field, type]) =>
    [field, TYPES.includes(type) ? {type} : {type: 'Pointer', targetClass: type}])),
  classLevelPermissions: rights(className),
}));

module.exports = {classes, order, indexes, open, sendable, playersOwn, definitions};
