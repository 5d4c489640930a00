const {isDeepStrictEqual} = require('node:util');
const schema = require('./schema');
const {sql} = require('./sql');

const NO_TABLE = '42P01';  // PostgreSQL's code for a missing table, as at the very first start

// The classes for the protocol's server to make or change, or none if the database has all of them as schema.js says. The server
// compares them too, but one by one, which is a third of what the start of a backend computes.
exports.toMake = async () => {
  const rows = await sql('SELECT schema FROM "_SCHEMA"').catch(error => { if (error.code === NO_TABLE) return []; throw error; });
  const stored = new Map(rows.map(({schema}) => [schema.className, schema])), wanted = schema.definitions();
  const isMade = ({className, fields, classLevelPermissions}) => {
    const made = stored.get(className);
    return isDeepStrictEqual(made?.classLevelPermissions, classLevelPermissions) &&
      Object.entries(fields).every(([name, field]) => isDeepStrictEqual(made.fields[name], field));
  };
  return wanted.every(isMade) ? [] : wanted;
};
