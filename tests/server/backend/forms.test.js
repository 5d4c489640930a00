// Tests which values the functions' forms accept.
const assert = require('node:assert/strict');
const {test} = require('node:test');
const Parse = global.Parse = require('../../../server/backend/node_modules/parse/node');
const {fill, Text, Id, Words, OneOf, Decimal, Count, Whole, Flag, Moment, Upload, Bytes, Maybe, List, Table, Either, PageSize} = require('../../../server/backend/cloud/forms');

const GOOD = [
  [Text(3), 'abc', 'abc'], [Words(3), 'abcd', 'abc'], [Words(3), undefined, ''], [Words(3), 'ab\u{1F600}', 'ab'], [Text(3), 'a\ud83d', 'a\ufffd'], [OneOf(['mode']), 'mode', 'mode'],
  [Whole, 2.6, 3], [Whole, -5, 0], [Count(1, 50), undefined, 1], [Count(50), 99, 50], [PageSize(), undefined, 20], [PageSize(9), undefined, 9], [Decimal, null, 0], [Flag, null, false], [Flag, true, true],
  [Moment, new Date(5), new Date(5)], [Bytes(3), 'QUJD', Buffer.from('ABC')], [Bytes(3), {__type: 'Bytes', base64: 'QUJD'}, Buffer.from('ABC')],
  [Maybe(Id), '', undefined], [Maybe(Words(9)), '', ''], [Maybe(Flag), null, undefined], [Maybe(Bytes(3)), {__type: 'Bytes', base64: ''}, undefined],
  [List(2, Id), ['a', 'b'], ['a', 'b']], [Table(2, Whole), {a: 1.2}, {a: 1}], [{x: Decimal}, {x: 1, y: 2}, {x: 1}], [Maybe({x: Decimal}), undefined, undefined],
  [Either(Words(3), {own: Words(9)}), 'abcd', 'abc'], [Either(Words(3), {own: Words(9)}), {own: 'abcd', x: 1}, {own: 'abcd'}],
];
const BAD = [
  [Text(3), 'abcd'], [Text(3), ''], [Id, undefined], [Id, {$ne: ''}], [Id, ['a']], [Words(3), {}], [Words(3), 'a\0'], [OneOf(['mode']), 'toString'], [Whole, '5'], [Flag, 1],
  [Moment, new Date(NaN)], [Upload, {__type: 'File', name: 'x'}], [Bytes(3), 'x'.repeat(9)], [Bytes(3), {__type: 'Bytes', base64: {length: 1}}],
  [List(2, Id), ['a', 'b', 'c']], [List(2, Id), ['a', null]], [List(2, Id), 'ab'], [Table(1, Whole), {a: 1, b: 2}], [Table(9, Whole), 'ab'],
  [Table(9, Maybe(Id)), {a: {__type: 'Object', className: 'X'}}], [{x: Decimal}, undefined], [{x: Decimal}, {__type: 'GeoPoint'}], [{x: Decimal}, new Date(5)],
  [Either(Words(3), {own: Words(9)}), 5], [Either(Words(3), {own: Words(9)}), {__type: 'Object'}],
];

test('values come in only as their form names them', () => {
  for (const [kind, value, wanted] of GOOD)
    assert.deepEqual(fill({it: kind}, {it: value, more: 1}), wanted === undefined ? {} : {it: wanted}, `${kind} ${JSON.stringify(value)}`);
  for (const [kind, value] of BAD) assert.throws(() => fill({it: kind}, {it: value}), {code: Parse.Error.VALIDATION_ERROR}, `${kind} ${JSON.stringify(value)}`);
  assert.deepEqual(fill({toString: Maybe(Id)}, {}), {}, 'what every object has was not sent');
});
