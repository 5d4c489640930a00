// Checks players' names: others must be able to read them, and no two may look alike.
const {wrong} = require('./checks');
const {ODD, visible, looksOf} = require('./looks');
const {sql, transaction} = require('../sql');

const LEAST = 3, MOST = 20;  // letters

// Returns the fields that are stored with a new name.
async function checkName(user) {
  const name = user.get('username');
  if (name.length > 2 * MOST || [...name].length > MOST || [...visible(name)].length < LEAST) wrong(`A username has ${LEAST} to ${MOST} characters.`);
  if (ODD.test(name)) wrong('A username has letters, digits and signs, and single blanks between them.');
  const looks = looksOf(name), {lookName, smallLook, largeLook} = looks;
  const others = await sql('SELECT "objectId" AS id, "loginName" AS name FROM "_User" WHERE "lookName" = ANY($1) OR "smallLook" = ANY($1) OR "largeLook" = $2 LIMIT 4', [[lookName, smallLook], largeLook]);
  const other = others.find(({id}) => id !== user.id), isSame = other?.name === name.toLowerCase();
  if (other) throw new Parse.Error(Parse.Error.USERNAME_TAKEN, isSame ? 'Account already exists for this username.' : 'This name looks like that of another player.');
  return {loginName: name.toLowerCase(), ...looks};
}

// Older names were stored without all of their looks, which are added here. Players keep such a name, even if somebody else
// has a similar one.
const prepare = () => transaction(async sql => {
  await sql('SET LOCAL statement_timeout = 0');
  const all = await sql('SELECT "objectId" AS id, username AS name FROM "_User" WHERE "largeLook" IS NULL AND username IS NOT NULL ORDER BY "createdAt"');
  const taken = new Set(), column = read => all.map(read);
  for (const one of all) for (const [key, look] of Object.entries(looksOf(one.name))) {
    one[key] = taken.has(`${key} ${look}`) ? `${look} ${one.id}` : look;
    taken.add(`${key} ${look}`);
  }
  if (!all.length) return;
  await sql('UPDATE "_User" SET "lookName" = "objectId", "smallLook" = "objectId" WHERE "largeLook" IS NULL');  // two steps, since looks are unique: new ones could equal old ones that are still there
  await sql(`
    UPDATE "_User" SET "lookName" = new.look, "smallLook" = new.small, "largeLook" = new.large FROM unnest($1::text[], $2::text[], $3::text[], $4::text[]) AS new (id, look, small, large)
    WHERE "objectId" = new.id`, [column(one => one.id), column(one => one.lookName), column(one => one.smallLook), column(one => one.largeLook)]);
});

module.exports = {checkName, prepare};
