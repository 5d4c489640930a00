// Names of players: as others read them, and so that nobody passes for somebody else.
const look = require('unhomoglyph');  // Unicode's list of signs that look alike, each with the one that stands for all
const {MASTER, wrong} = require('./checks');
const {sql, transaction} = require('../sql');

const LEAST = 3, MOST = 20;  // letters
const ODD = /[\p{C}\p{Zl}\p{Zp}<>]|^\s|\s$|\s\s|[^\S ]/u;  // lines, markup, what nobody sees
const INVISIBLE = /[\p{Default_Ignorable_Code_Point}\u2800]/gu;  // Unicode's list, and Braille without dots

const visible = name => name.normalize('NFKD').replace(INVISIBLE, '');
const lookOf = text => look(visible(text)).normalize('NFKD');

// A large I looks like a small l, but is no other letter than i. So a name has two looks, as it was written and in small letters,
// and two names look alike if they share one.
const looksOf = name => ({lookName: lookOf(lookOf(name).toLowerCase()), smallLook: lookOf(name.toLowerCase())});

// Between capitals, a small l looks like a large I.
const inCapitals = name => lookOf(lookOf(name).replace(/\p{L}+/gu, word => /^[\p{Lu}l]+$/u.test(word) && /[^l]/.test(word) ? word.replaceAll('l', 'I') : word).toLowerCase());

// Gives what is kept beside a new name.
async function checkName(user) {
  const name = user.get('username'), length = [...name].length, looks = looksOf(name);
  if (length > MOST || [...visible(name)].length < LEAST) wrong(`A username has ${LEAST} to ${MOST} characters.`);
  if (ODD.test(name)) wrong('A username has letters, digits and signs, and single blanks between them.');
  const others = await sql('SELECT "objectId" AS id, "loginName" AS name FROM "_User" WHERE "lookName" = ANY($1) OR "smallLook" = ANY($1) LIMIT 3', [[...Object.values(looks), inCapitals(name)]]);
  const other = others.find(({id}) => id !== user.id), isSame = other?.name === name.toLowerCase();
  if (other) throw new Parse.Error(Parse.Error.USERNAME_TAKEN, isSame ? 'Account already exists for this username.' : 'This name looks like that of another player.');
  return {loginName: name.toLowerCase(), ...looks};
}

// Gives names their looks that were made before there were any. Players keep such a name, even if somebody else has a similar one.
const prepare = () => transaction(async sql => {
  await sql('SET LOCAL statement_timeout = 0');
  const all = await sql('SELECT "objectId" AS id, username AS name FROM "_User" WHERE "smallLook" IS NULL AND username IS NOT NULL ORDER BY "createdAt"');
  const taken = new Set(), column = read => all.map(read);
  for (const one of all) for (const [key, look] of Object.entries(looksOf(one.name))) {
    one[key] = taken.has(`${key} ${look}`) ? `${look} ${one.id}` : look;
    taken.add(`${key} ${look}`);
  }
  if (!all.length) return;
  await sql('UPDATE "_User" SET "lookName" = "objectId" WHERE "smallLook" IS NULL');  // two steps, since looks are unique: new ones could equal old ones that are still there
  await sql(`UPDATE "_User" SET "lookName" = new.look, "smallLook" = new.small FROM unnest($1::text[], $2::text[], $3::text[]) AS new (id, look, small) WHERE "objectId" = new.id`,
            [column(one => one.id), column(one => one.lookName), column(one => one.smallLook)]);
});

module.exports = {checkName, prepare};
