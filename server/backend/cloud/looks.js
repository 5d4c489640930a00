// Finds out whether two names look the same, so that nobody can pretend to be somebody else.
// Unicode's list of characters that look alike. Replaces each by the one that represents its group.
const look = require('unhomoglyph');

// Letters that look like another one in the game's fonts, but are missing from Unicode's list. names_test.cpp finds them.
const ALSO = {
  A: '\u1f08\u1f09\u1fba\u1fbb\u0386', b: 'ɓ', D: 'ÐĐ', d: 'ðđᵭ', I: 'ꟾӏ', j: 'ȷ', K: 'ƘꝂ', k: 'ĸ', O: 'Ꙩ', P: 'Ҏ', p: 'ҏ', W: 'Ⱳ', X: 'Ӿ', x: 'ӿ', Y: 'Ұ',
  θ: 'ʘꙩ', λ: 'ƛ', Ɔ: 'ͿϿꜾↃ', є: 'ͼ', Є: 'Ͼ', ъ: 'ꙏ', Ъ: 'Ꙏ', ԧ: 'ⱨ', Ӆ: 'ԮԒ', ӆ: 'ԯԓ', Ӈ: 'Ꜧ',
};
const standsFor = new Map(Object.entries(ALSO).flatMap(([one, others]) => [...others].map(other => [other, one])));

// Characters that names can't have: line breaks, markup, invisible ones, blanks at the ends or in a row.
const ODD = /[\p{C}\p{Zl}\p{Zp}<>]|^\s|\s$|\s\s|[^\S ]/u;
const INVISIBLE = /[\p{Default_Ignorable_Code_Point}\u2800]/gu;  // Unicode's list, and Braille without dots
const visible = name => name.normalize('NFKD').replace(INVISIBLE, '');

// Readers notice that a letter has an accent, but hardly which one. So all accents count as the same.
const ACCENTS = /[\u0300-\u036f]+/gu;
const lookOf = text => look(visible(look([...text].map(letter => standsFor.get(letter) ?? letter).join('')))).normalize('NFKD').replace(ACCENTS, '\u0301');

// A small l between capitals looks like a large I.
const inCapitals = name => name.replace(/\p{L}+/gu, word => /^[\p{Lu}l]+$/u.test(word) && /[^l]/.test(word) ? word.replaceAll('l', 'I') : word).toUpperCase();

// A name is shown as it was written, and on some screens in capitals. Case doesn't matter when names are compared, so a
// large I is the same letter as i, but it looks like a small l. So each name has three looks, and two names look alike if
// one of the three is equal.
const looksOf = name => ({lookName: lookOf(lookOf(name).toLowerCase()), smallLook: lookOf(name.toLowerCase()), largeLook: lookOf(inCapitals(name))});

module.exports = {ODD, visible, looksOf};
