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

function optionalText(request, name, longest = 2000) {
  const value = request.params[name];
  return typeof value === 'string' ? value.slice(0, longest) : '';
}

function texts(request, name) {
  const value = request.params[name];
  return Array.isArray(value) ? value.filter(item => typeof item === 'string') : [];
}

// Held between the two; `least` for what is no number.
function whole(request, name, least = 0, most = 2 ** 31 - 1) {
  const value = request.params[name];
  return Number.isFinite(value) ? Math.min(Math.max(Math.round(value), least), most) : least;
}

const isAdmin = request => request.user?.get('isAdmin') === true;
const isOwner = (request, record) => Boolean(request.user) && record.get('Owner')?.id === request.user.id;

function refuse(why) {
  throw new Parse.Error(Parse.Error.OPERATION_FORBIDDEN, why);
}

module.exports = {MASTER, signedIn, text, optionalText, texts, whole, isAdmin, isOwner, refuse};
