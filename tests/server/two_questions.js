// Sends two requests over one connection, the second before the first is answered. The game never does that, and every
// service closes the connection.
const net = require('node:net');

// Returns how many answers arrived before the connection was closed.
module.exports = (url, path = '/') => new Promise((resolve, reject) => {
  const {hostname, port, host} = new URL(url), question = `GET ${path} HTTP/1.1\r\nHost: ${host}\r\n\r\n`;
  let said = '';
  const line = net.connect(port, hostname, () => line.write(question + question));
  line.setTimeout(3000, () => line.destroy(new Error('The line stays open')));
  line.on('data', text => { said += text; }).on('close', () => resolve(said.split('HTTP/1.1 ').length - 1)).on('error', error => error.code === 'ECONNRESET' ? undefined : reject(error));
});
