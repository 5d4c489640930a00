// Makes links that work without the key, so that the player's browser can show films. They are valid for an hour, or until
// the service ends.
const {createHmac, randomBytes, timingSafeEqual} = require('node:crypto');
const express = require('express');

const SECRET = randomBytes(32), HOLDS = 3600 * 1000;  // ms
const sign = text => createHmac('sha256', SECRET).update(text).digest('hex');

const refuse = response => response.status(403).json({error: 'This link is no longer good.'});

function links(talks, needKey) {
  const app = express.Router();
  app.get('/api/files/sign', needKey, (request, response) => {
    const name = String(request.query.path).split('/').pop(), until = Date.now() + HOLDS;
    talks.picture(name);  // throws if there is no such file
    response.json({url: `/api/files/${name}?until=${until}&sign=${sign(`${name} ${until}`)}`});
  });
  app.get('/api/files/:name', (request, response, next) => {
    const {params: {name}, query: {until}} = request, given = Buffer.from(String(request.query.sign)), right = Buffer.from(sign(`${name} ${until}`));
    if (given.length !== right.length || !timingSafeEqual(given, right) || !(Number(until) > Date.now())) return refuse(response);
    response.set({'X-Content-Type-Options': 'nosniff', 'Content-Disposition': 'inline'});
    response.sendFile(talks.picture(name), {dotfiles: 'allow'}, error => error && !response.headersSent && next(error));
  });
  return app;
}

module.exports = {links};
