// For file names: what is left can lead nowhere else.
const plain = (text, length) => String(text).replace(/[^\p{L}\p{N} ._-]+/gu, ' ').replace(/\s+/g, ' ').replace(/^[ .]+/, '').slice(0, length).trim();
const clock = moment => new Date(moment).toISOString().slice(0, 19).replace('T', ' ').replaceAll(':', '.');

// For whoever reads it in a terminal, which obeys some signs: they clear it, or put a command on the clipboard.
const printable = text => String(text).replace(/[^\P{Cc}\n\t]|[\u202a-\u202e\u2066-\u2069]/gu, '');

module.exports = {clock, plain, printable};
