// How names look to others, so that nobody passes for somebody else.
const look = require('unhomoglyph');  // Unicode's list of signs that look alike, each with the one that stands for all

// Letters that the game's fonts draw like another one, and that are missing from the list. names_test.cpp finds them.
const ALSO = {
  A: '\u1f08\u1f09\u1fba\u1fbb\u0386', b: 'ɓ', D: 'ÐĐ', d: 'ðđᵭ', I: 'ꟾӏ', j: 'ȷ', K: 'ƘꝂ', k: 'ĸ', O: 'Ꙩ', P: 'Ҏ', p: 'ҏ', W: 'Ⱳ', X: 'Ӿ', x: 'ӿ', Y: 'Ұ',
  θ: 'ʘꙩ', λ: 'ƛ', Ɔ: 'ͿϿꜾↃ', є: 'ͼ', Є: 'Ͼ', ъ: 'ꙏ', Ъ: 'Ꙏ', ԧ: 'ⱨ', Ӆ: 'ԮԒ', ӆ: 'ԯԓ', Ӈ: 'Ꜧ',
};
const standsFor = new Map(Object.entries(ALSO).flatMap(([one, others]) => [...others].map(other => [other, one])));

const ODD = /[\p{C}\p{Zl}\p{Zp}<>]|^\s|\s$|\s\s|[^\S ]/u;  // lines, markup, what nobody sees: names have none of it
const INVISIBLE = /[\p{Default_Ignorable_Code_Point}\u2800]/gu;  // Unicode's list, and Braille without dots
const visible = name => name.normalize('NFKD').replace(INVISIBLE, '');

// Whoever reads a name sees that a letter has an accent, but hardly which.
const ACCENTS = /[\u0300-\u036f]+/gu;
const lookOf = text => look(visible(look([...text].map(letter => standsFor.get(letter) ?? letter).join('')))).normalize('NFKD').replace(ACCENTS, '\u0301');

// A small l between capitals looks like a large I.
const inCapitals = name => name.replace(/\p{L}+/gu, word => /^[\p{Lu}l]+$/u.test(word) && /[^l]/.test(word) ? word.replaceAll('l', 'I') : word).toUpperCase();

// A name is shown as it was written, and on some screens in capitals. Nobody minds the case, so a large I, which looks like a small l, also
// is the letter i. Two names look alike if they do so in one of these three.
const looksOf = name => ({lookName: lookOf(lookOf(name).toLowerCase()), smallLook: lookOf(name.toLowerCase()), largeLook: lookOf(inCapitals(name))});

module.exports = {ODD, visible, looksOf};
