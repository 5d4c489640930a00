// Refusals, and values read from a request. A function's form (forms.js) has checked these before it runs, so new functions take
// them from `request.params`; `text`, `whole` and the like are for rights, and for functions that are older than their forms.
const MASTER = {useMasterKey: true};

function signedIn(request) {
  if (!request.user) throw new Parse.Error(Parse.Error.INVALID_SESSION_TOKEN, 'Invalid session token');
  return request.user;
}

function wrong(why) {
  throw new Parse.Error(Parse.Error.VALIDATION_ERROR, why);
}

// An object in the place of a text would become a part of the query.
function text(request, name, longest = 200) {
  const value = request.params[name];
  if (typeof value !== 'string' || !value) wrong(`${name} is missing.`);
  if (value.length > longest) wrong(`${name} is too long.`);
  return value;
}

function optionalText(request, name, longest = 2000) {
  const value = request.params[name];
  return typeof value === 'string' ? value.slice(0, longest) : '';
}

function texts(request, name, most = 30) {
  const value = request.params[name];
  const list = Array.isArray(value) ? value.filter(item => typeof item === 'string') : [];
  if (list.length > most || list.some(item => item.length > 100)) wrong(`${name} is too long.`);
  return list;
}

// The entries of an object. Those of a text would be its letters: millions, where somebody sends one in its place.
function entries(request, name) {
  const value = request.params[name];
  return typeof value === 'object' && value !== null ? Object.entries(value) : [];
}

// Held between the two; `least` for what is no number.
function whole(request, name, least = 0, most = 2 ** 31 - 1) {
  const value = request.params[name];
  return Number.isFinite(value) ? Math.min(Math.max(Math.round(value), least), most) : least;
}

const isAdmin = request => request.user?.get('isAdmin') === true;
const isOwner = (request, record) => Boolean(request.user) && (record.get('Owner') ?? record.get('user'))?.id === request.user.id;

function refuse(why) {
  throw new Parse.Error(Parse.Error.OPERATION_FORBIDDEN, why);
}

module.exports = {MASTER, signedIn, wrong, text, optionalText, texts, entries, whole, isAdmin, isOwner, refuse};
