// Who sends a request, and how it is refused. Its parameters have been checked before its function runs: see forms.js.
const MASTER = {useMasterKey: true};

function signedIn(request) {
  if (!request.user) throw new Parse.Error(Parse.Error.INVALID_SESSION_TOKEN, 'Invalid session token');
  return request.user;
}

function wrong(why) {
  throw new Parse.Error(Parse.Error.VALIDATION_ERROR, why);
}

const isAdmin = request => request.user?.get('isAdmin') === true;
const isOwner = (request, record) => Boolean(request.user) && (record.get('Owner') ?? record.get('user'))?.id === request.user.id;

function refuse(why) {
  throw new Parse.Error(Parse.Error.OPERATION_FORBIDDEN, why);
}

module.exports = {MASTER, signedIn, wrong, isAdmin, isOwner, refuse};
