// Reads another server's answer, but at most `most` bytes.
async function readAll(reply, most) {
  const parts = [];
  let size = 0;
  for await (const part of reply.body) {
    if ((size += part.length) > most) throw new Error('The answer is too large.');
    parts.push(part);
  }
  return Buffer.concat(parts);
}

module.exports = {readAll};
