// Prints the largest parameters of each function as JSON: {function: values}. They are derived from the forms beside the
// functions, so none is forgotten. fill.js sends them.
const path = require('node:path');
const CLOUD = path.join(__dirname, '../../../server/backend/cloud');

// Replaces the kinds of forms.js: each returns the largest value that it accepts.
const LONGEST_BYTES = 1 << 20;  // more would take too long, and is stored on the disk anyway
const text = most => () => '\u4e00'.repeat(most);
function sample(kind) {
  if (typeof kind === 'function') return kind('x', '');
  if (typeof kind !== 'object' || kind === null || Array.isArray(kind)) return kind;
  return Object.fromEntries(Object.entries(kind).map(([key, one]) => [key, sample(one)]));
}
// Shorter than the forms accept, since the server reads no larger requests.
const LONGEST_LIST = 150_000;
function many(most, kind) {
  const one = sample(kind), length = Buffer.byteLength(JSON.stringify(one) ?? '') + 1;
  return Array(Math.min(most, Math.ceil(LONGEST_LIST / length))).fill(one);
}
const kinds = {
  Text: text, Words: text, Id: text(40), OneOf: ([first]) => first, Decimal: 1e9, Count: (least, most = least) => most, Whole: 2 ** 31 - 1, Flag: true,
  Moment: {__type: 'Date', iso: '2030-01-01T00:00:00.000Z'}, Upload: null, Bytes: most => Buffer.alloc(Math.min(most, LONGEST_BYTES), 7).toString('base64'), Maybe: kind => kind,
  List: many, Table: (most, kind) => Object.fromEntries(many(most, kind).map((one, i) => [`k${i}`.padEnd(50, 'x'), one])), Either: first => first, LARGEST_PAGE: 100,
  cut: (text, most) => text.slice(0, most), fill: () => ({}),
};
kinds.SLICE = {skip: 0, limit: 100};
kinds.PAGE = {returnCount: 100, pgToken: '', search: ''};

const found = {}, define = (name, right, rate, form) => { found[name] = sample(form); };
const nothing = () => nothing, rights = new Proxy({define, defineDeletion: define}, {get: (known, name) => known[name] ?? nothing});
const put = (file, exports) => { require.cache[require.resolve(path.join(CLOUD, file))] = {id: file, loaded: true, exports}; };
put('forms', kinds);
put('rights', rights);
console.error = () => {};  // ignores complaints about the missing database
global.Parse = new Proxy(function() {}, {get: (_, name) => name === 'toString' ? () => '' : global.Parse, apply: () => global.Parse, construct: () => ({})});
require(path.join(CLOUD, 'main'));
process.stdout.write(JSON.stringify(found), () => process.exit());
