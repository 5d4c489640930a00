// For a port that speaks both TLS, with the server's own key, and plain HTTP. Games use TLS; web pages, health checks, proxies and
// older games don't. Each client has some seconds to say which it is, and to agree on keys.
const tls = require('node:tls');
const {blockOf} = require('./proxy');
const turns = require('./address_turns');

const BEGINS_TLS = 22;  // a connection's first byte. Plain HTTP begins with a letter
const PATIENCE = 20_000;  // ms

class TlsOrPlain {
  #key;

  // `pem`: the key and its certificate.
  constructor(pem) {
    this.#key = tls.createSecureContext({key: pem, cert: pem, minVersion: 'TLSv1.3'});
  }

  // Resolves to whether the client begins with TLS. What it has said remains to be read, and the connection is paused. If it says
  // nothing, the connection is closed.
  hear(line) {
    return new Promise(resolve => {
      const close = () => line.destroy(), end = () => resolve(false);
      line.on('error', close).on('close', end).setTimeout(PATIENCE, close);  // "error" for good: one that nobody hears ends the process
      line.once('data', first => {
        line.pause().off('close', end).setTimeout(0, close);
        line.unshift(first);
        resolve(first[0] === BEGINS_TLS);
      });
    });
  }

  // Resolves to the connection inside, when both sides have agreed on keys or the client has failed to: then it is closed. Since this
  // takes longer than most requests, addresses take turns.
  secure(line) {
    return new Promise(resolve => turns.take(blockOf(line.remoteAddress), () => {
      if (line.destroyed) return resolve(line);
      const inside = Object.assign(new tls.TLSSocket(line, {isServer: true, secureContext: this.#key}), {below: line});
      const tooLate = setTimeout(() => inside.destroy(), PATIENCE), done = () => {
        clearTimeout(tooLate);
        resolve(inside);
      };
      inside.on('error', () => inside.destroy()).once('secure', done).once('close', done);
    }));
  }
}

module.exports = {TlsOrPlain};
