// Cuts a text to `most` characters, and copies them. In Node, text.slice(0, 300) of 4 MB keeps all 4 MB in memory, and so do
// trim(), split() and match(). So this is for every part of a stranger's text that stays longer than its request.
// Half a character at the end, which neither a database nor a file can hold, is left out.
const cut = (text, most) => Buffer.from(text.slice(0, most).replace(/[\ud800-\udbff]$/, '')).toString();

module.exports = cut;
