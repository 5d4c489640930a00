// Under which address players reach this server. There may be several: behind a router, those at home have another one than the
// others, and it may change. So each gets addresses that begin like the one they have asked, and no record holds one.
const {AsyncLocalStorage} = require('node:async_hooks');

const asked = new AsyncLocalStorage();  // "192.168.0.12:7461", during a request

// A name or an address, maybe with a port. Everything else that a stranger sends counts for nothing.
const isHost = text => /^([\w.-]{1,200}|\[[\da-fA-F:.]{2,50}\])(:\d{1,5})?$/.test(text);

const remember = (request, response, next) => asked.run(request.headers.host, next);
const ours = () => {
  const host = asked.getStore();
  return host && isHost(host) ? `http://${host}` : new URL(Parse.serverURL).origin;
};
// Without the port.
const hostName = () => new URL(ours()).hostname;

module.exports = {remember, ours, hostName};
