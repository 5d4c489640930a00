// For file names: what is left can lead nowhere else.
const plain = (text, length) => String(text).replace(/[^\p{L}\p{N} ._-]+/gu, ' ').replace(/\s+/g, ' ').replace(/^[ .]+/, '').slice(0, length).trim();
const clock = moment => new Date(moment).toISOString().slice(0, 19).replace('T', ' ').replaceAll(':', '.');

module.exports = {clock, plain};
