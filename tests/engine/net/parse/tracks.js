// Loaded before the backend: a class that everybody may write, which the game itself has none of.
const schema = require('../../../../server/backend/schema');
const {definitions} = schema, everybody = {'*': true};

schema.classes.Track = {name: 'String', laps: 'Number', author: '_User', data: 'File'};
schema.open.push('Track');
schema.definitions = () => definitions().map(one =>
  one.className === 'Track' ? {...one, classLevelPermissions: {find: everybody, get: everybody, create: everybody, update: everybody}} : one);
