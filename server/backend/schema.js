// All that the database stores. It is made from this table at each start, and closed then: a class, a field or a type that is
// not here cannot be saved, not even by our own functions.

// A field's type is one of these, or the class that it points to.
const TYPES = ['String', 'Number', 'Boolean', 'Date', 'Object', 'Array', 'File'];

const classes = {
  _User: {
    isAdmin: 'Boolean', isAlpha: 'Boolean', loginName: 'String', loginEmail: 'String', currentVersion: 'Number', utcOffsetMinutes: 'Number',
    deletionMarkedAt: 'Date', deletionExtendedTo: 'Date',
    favoriteLevels: 'Array', favoriteAuthors: 'Array', favoriteLevelGroups: 'Array',
  },
  PublishedLevel: {
    Owner: '_User', Name: 'String', Description: 'String', Version: 'Number', PublishedAt: 'Date', MaxLevelEditor: 'Number',
    IsPublished: 'Boolean', IsHidden: 'Boolean', IsFeatured: 'Boolean', IsTemplate: 'Boolean', TemplateSetting: 'Number', INTERNAL_USE: 'Array',
    Thumbnail: 'File', Screenshot: 'File', ThumbnailPublished: 'File', ScreenshotPublished: 'File',
    GameModes: 'Array', GameModeData: 'Object', ScriptedModeNames: 'Array', ScriptedModeIds: 'Array', HasCustomMode: 'Boolean',
    ModNames: 'Array', ModIds: 'Array', HasMods: 'Boolean', ScriptCredits: 'Array', BaseLevel: 'PublishedLevel', BaseLevelCredits: 'String',
    AverageRating: 'Number', RatingCount: 'Number', HighestPlayCount: 'Number',
    SeasonalLeaderboard: 'Boolean', LeaderboardRollover: 'String', LeaderboardPeriodStart: 'Date',
  },
  Revision: {
    levelId: 'String', level: 'PublishedLevel', author: '_User', day: 'Number', timeslot: 'Number', isPublished: 'Boolean',
    revisionNumber: 'Number', revisionText: 'String', levelEditorVersion: 'Number', levelFile: 'File', binaryFile: 'File', binaryExists: 'Boolean',
  },
  Rating: {levelId: 'String', Level: 'PublishedLevel', User: '_User', Rating: 'Number', Review: 'String'},
  Leaderboards: {
    levelId: 'String', GameMode: 'String', period: 'Number', periodEnd: 'Number', cadence: 'String', user: '_User',
    LevelScore: 'Number', HorsePower: 'Number', TruckOID: 'Number', liveryId: 'String',
  },
  CommunityLevelProp: {
    Owner: '_User', Name: 'String', Data: 'File', Screenshot: 'File', CameraOffset: 'Object', CameraRotation: 'Object', CameraFOV: 'Number',
  },
  CommunityGameMode: {
    Owner: '_User', Name: 'String', Description: 'String', Kind: 'String', Version: 'Number', UseCount: 'Number', IsPublished: 'Boolean',
    Source: 'String', Files: 'Array', Scope: 'String', PropertySchema: 'Array', Tags: 'Array', ApiVersion: 'Number', AiTrucks: 'Number',
  },
  ContentReport: {reporter: '_User', contentClassName: 'String', contentId: 'String', reasons: 'Array'},
  GameSettings: {Key: 'String', Value: 'String'},  // written by hand, with the master key
};

// The game queries these itself, so everybody reads them. All others are for the functions alone.
const open = ['GameSettings'];

const everybody = {'*': true};
const closed = {find: {}, count: {}, get: {}, create: {}, update: {}, delete: {}, addField: {}};

function rights(className) {
  if (className === '_User') return {...closed, get: everybody, create: everybody, update: everybody};  // a user's own record only
  return open.includes(className) ? {...closed, find: everybody, get: everybody} : closed;
}

const definitions = () => Object.entries(classes).map(([className, fields]) => ({
  className,
  fields: Object.fromEntries(Object.entries(fields).map(([field, type]) =>
    [field, TYPES.includes(type) ? {type} : {type: 'Pointer', targetClass: type}])),
  classLevelPermissions: rights(className),
}));

module.exports = {classes, open, definitions};
