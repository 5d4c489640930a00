// Loaded before the backend. Adds a class that everybody can write, since the game has none.
const schema = require('../../../../server/backend/schema');
const {definitions} = schema, everybody = {'*': true};

schema.open.push('Track');
schema.sendable.push('Pointer', 'File');
schema.definitions = () => [...definitions(), {
  className: 'Track',
  fields: {name: {type: 'String'}, laps: {type: 'Number'}, author: {type: 'Pointer', targetClass: '_User'}, data: {type: 'File'}},
  classLevelPermissions: {find: everybody, get: everybody, create: everybody, update: everybody},
}];

const {METHODS} = require('../../../../server/backend/limits');
for (const [route, methods] of Object.entries(METHODS)) if (route.startsWith('classes')) methods.push('POST', 'PUT');
