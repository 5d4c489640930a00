// The protocol's server reads all that it could ever need: clients of other databases, of directories and of services that wake phones,
// another language for queries. That is half of what the start of a process computes. It gets this file in place of each of them.
const {registerHooks} = require('node:module');
const {pathToFileURL} = require('node:url');

const UNUSED = ['./GraphQL/ParseGraphQLServer', '@parse/push-adapter', 'graphql', 'jsonwebtoken', 'jwks-rsa', 'ldapjs', 'mongodb', 'node-forge', 'redis'];
const here = {url: pathToFileURL(__filename).href, format: 'commonjs', shortCircuit: true};

registerHooks({resolve: (name, context, next) => UNUSED.includes(name) ? here : next(name, context)});

module.exports = {send() {}, getValidPushTypes: () => []};  // it looks whether the client for phones has these
