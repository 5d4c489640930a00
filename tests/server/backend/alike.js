// alike.js FILE: prints those pairs of letters from the file that the backend doesn't treat as looking alike. names_test.cpp
// uses it.
const fs = require('node:fs');
const {ODD, looksOf} = require('../../../server/backend/cloud/looks');

const HEADINGS = ['O', 'Q'];  // look alike in the font of headings, but everybody knows that they are two letters

const [, , file] = process.argv, pairs = new Set(fs.readFileSync(file, 'utf8').trim().split('\n'));
for (const pair of pairs) {
  const [one, other] = pair.split(' ').map(code => String.fromCodePoint(parseInt(code, 16))), names = [`A${one}n`, `A${other}n`];
  const [looks, others] = names.map(looksOf);
  if (names.some(name => ODD.test(name)) || HEADINGS.every(letter => [looks, others].some(({largeLook}) => largeLook === `A${letter}N`)) || Object.keys(looks).some(key => looks[key] === others[key])) continue;
  console.log(`${names.join(' and ')} look alike (${pair})`);
  process.exitCode = 1;
}
