// The protocol's server loads many modules that it never needs here: for other databases, for directory services and push
// notifications, and for another query language. That takes half of a process's starting time. So it gets this file instead
// of each of them.
const {registerHooks} = require('node:module');
const {pathToFileURL} = require('node:url');

const UNUSED = ['./GraphQL/ParseGraphQLServer', '@parse/push-adapter', 'graphql', 'jsonwebtoken', 'jwks-rsa', 'ldapjs', 'mongodb', 'node-forge', 'redis'];
const here = {url: pathToFileURL(__filename).href, format: 'commonjs', shortCircuit: true};

registerHooks({resolve: (name, context, next) => UNUSED.includes(name) ? here : next(name, context)});

// The server checks that the module for push notifications has these functions.
module.exports = {send() {}, getValidPushTypes: () => []};
