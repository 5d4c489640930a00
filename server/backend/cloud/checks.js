// What every function does with its request first.
const MASTER = {useMasterKey: true};

function signedIn(request) {
  if (!request.user) throw new Parse.Error(Parse.Error.INVALID_SESSION_TOKEN, 'Invalid session token');
  return request.user;
}

// An object in the place of a text would become a part of the query.
function text(request, name) {
  const value = request.params[name];
  if (typeof value !== 'string' || !value) throw new Parse.Error(Parse.Error.VALIDATION_ERROR, `${name} is missing.`);
  return value;
}

module.exports = {MASTER, signedIn, text};
