// Names of players: as others read them, and so that nobody passes for somebody else.
const {MASTER, wrong} = require('./checks');

const LEAST = 3, MOST = 20;  // letters
const ODD = /[\p{C}\p{Zl}\p{Zp}<>]|^\s|\s$|\s\s|[^\S ]/u;  // lines, markup, what nobody sees

// Letters of other alphabets that look like Latin ones, each before its twin.
const TWINS = new Map('аaвbеeкkмmнhоoрpсcтtуyхxіiјjѕsԁdһhԛqԝwαaβbεeιiκkνvοoρpτtυuχxıi'.match(/../gu).map(([one, twin]) => [one, twin]));
const lookOf = name => [...name.normalize('NFKC').toLowerCase()].map(letter => TWINS.get(letter) ?? letter).join('');

// Gives what is kept beside a new name.
async function checkName(user) {
  const name = user.get('username'), length = [...name].length, lookName = lookOf(name);
  if (length < LEAST || length > MOST) wrong(`A username has ${LEAST} to ${MOST} characters.`);
  if (ODD.test(name)) wrong('A username has letters, digits and signs, and single blanks between them.');
  const alike = ['lookName', 'loginName'].map(key => new Parse.Query(Parse.User).equalTo(key, lookName));
  const others = await Parse.Query.or(...alike).limit(2).find(MASTER);
  if (others.some(other => other.id !== user.id)) throw new Parse.Error(Parse.Error.USERNAME_TAKEN, 'Account already exists for this username.');
  return {loginName: name.toLowerCase(), lookName};
}

module.exports = {checkName};
