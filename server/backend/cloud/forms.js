// Each function states its parameters beside its name, in a form: the name of each value, its kind and its size.
//   {level: Id, name: Text(100), description: Words(2000), limit: Count(1, 50), isPublished: Flag, thumbnail: Maybe(Bytes(1 << 20))}
// A function gets these values and no others, so it has nothing left to check. Values of another kind are refused.
//
// Id, Text, Bytes, Upload, Moment and OneOf are required, unless they are inside Maybe: then the function gets undefined
// when they are missing. All other kinds have an empty value instead. Null counts as missing, and so does an empty text
// where a text is required.
const {wrong} = require('./checks');
const cut = require('../../cut');

const LONGEST_KEY = 200;

const isPlain = value => typeof value === 'object' && value !== null && value.__type === undefined && Object.getPrototypeOf(value) === Object.prototype;

// A kind is a function that checks and converts the value of the parameter `name`. The value is never null.
const isNothing = value => value === undefined || value === '' || (value.__type === 'Bytes' && value.base64 === '');
const needed = read => Object.assign((value, name) => isNothing(value) ? wrong(`${name} is missing.`) : read(value, name), {isNeeded: true});
const otherwise = (empty, read) => (value, name) => value === undefined ? empty() : read(value, name);

function textIn(value, name, most) {
  // The database can't store the character 0.
  if (typeof value !== 'string' || value.includes('\0')) wrong(`${name} is no text.`);
  // The database can't store half of a surrogate pair, so it is replaced.
  return value.length > most ? wrong(`${name} is too long.`) : value.toWellFormed();
}

// ---- Texts

const Text = most => needed((value, name) => textIn(value, name, most));
const Id = Text(40);
// Free text. What is too long is cut, not refused.
const Words = most => otherwise(() => '', (value, name) => cut(textIn(value, name, Infinity), most));
// One of the texts in an array.
const OneOf = choices => needed((value, name) => choices.includes(value) ? value : wrong(`${name} cannot be that.`));

// ---- Numbers and switches

const Decimal = otherwise(() => 0, (value, name) => Number.isFinite(value) ? value : wrong(`${name} is no number.`));
// A whole number. Values outside of the range are set to its nearest end. Count(50) means Count(0, 50).
const Count = (least, most) => most === undefined ? Count(0, least)
  : (value, name) => Math.min(Math.max(Math.round(Decimal(value, name)), least), most);
const Whole = Count(2 ** 31 - 1);
const Flag = otherwise(() => false, (value, name) => typeof value === 'boolean' ? value : wrong(`${name} is neither true nor false.`));

// ---- The protocol's own objects

const Moment = needed((value, name) => value instanceof Date && !Number.isNaN(value.getTime()) ? new Date(value.getTime()) : wrong(`${name} is no time.`));
// A file that the game has uploaded before: see `given` in files.js.
const Upload = needed((value, name) => value instanceof Parse.File ? value : wrong(`${name} is no file.`));
// Sent as the protocol's type for bytes, or as a base64 text. The function gets a buffer.
const Bytes = most => needed((value, name) => {
  const base64 = value.__type === 'Bytes' ? value.base64 : value;
  return Buffer.from(textIn(base64, name, most * 4 / 3 + 4), 'base64');
});

// ---- Several values. Inside of them, a form stands for an object

const Maybe = kind => (value, name) => (kind.isNeeded ? isNothing(value) : value === undefined) ? undefined : kindOf(kind)(value, name);

const List = (most, kind) => otherwise(() => [], (value, name) => {
  if (!Array.isArray(value)) wrong(`${name} is no list.`);
  return value.length > most ? wrong(`${name} is too long.`) : value.map(one => kindOf(kind)(one ?? undefined, name));
});
// An object whose keys the game chooses.
const Table = (most, kind) => otherwise(() => ({}), (value, name) => {
  if (!isPlain(value)) wrong(`${name} is no table.`);
  const entries = Object.entries(value);
  if (entries.length > most || entries.some(([key]) => key.length > LONGEST_KEY || key.includes('\0'))) wrong(`${name} is too long.`);
  return Object.fromEntries(entries.map(([key, one]) => [key, kindOf(kind)(one ?? undefined, `${name}.${key}`)]));
});

// A value that may be a text or an object.
const Either = (text, form) => (value, name) => kindOf(typeof value === 'string' ? text : form)(value, name);

const kindOf = kind => typeof kind === 'function' ? kind
  : (value, name) => isPlain(value) ? fill(kind, value, `${name}.`) : wrong(value === undefined ? `${name} is missing.` : `${name} is no object.`);

// Converts all values that a form names.
function fill(form, values, where = '') {
  const filled = {};
  for (const [name, kind] of Object.entries(form)) {
    const value = kindOf(kind)((Object.hasOwn(values, name) ? values[name] : undefined) ?? undefined, where + name);
    if (value !== undefined) filled[name] = value;
  }
  return filled;
}

// ---- Parts of a list, as the functions in records.js give them

const LARGEST_PAGE = 100, USUAL_PAGE = 20;
// How many entries the game wants. Some of its lists don't say: then they get the usual number.
const PageSize = (most = LARGEST_PAGE) => (value, name) => Count(1, most)(value ?? USUAL_PAGE, name);
const SLICE = {skip: Whole, limit: PageSize()};
const PAGE = {returnCount: PageSize(), pgToken: Words(20), search: Words(100)};

module.exports = {fill, cut, Text, Id, Words, OneOf, Decimal, Count, Whole, Flag, Moment, Upload, Bytes, Maybe, List, Table, Either, PageSize, SLICE, PAGE};
