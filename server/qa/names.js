// Makes a text safe as a file name: it can't lead into another folder.
const plain = (text, length) => String(text).replace(/[^\p{L}\p{N} ._-]+/gu, ' ').replace(/\s+/g, ' ').replace(/^[ .]+/, '').slice(0, length).trim();
const clock = moment => new Date(moment).toISOString().slice(0, 19).replace('T', ' ').replaceAll(':', '.');

// Makes a text safe for a terminal. Control characters could clear it, or put a command on the clipboard.
const printable = text => String(text).replace(/[^\P{Cc}\n\t]|[\u202a-\u202e\u2066-\u2069]/gu, '');

module.exports = {clock, plain, printable};
