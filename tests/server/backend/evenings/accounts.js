const {DAY} = require('../evening');

module.exports = async ({evening, anna, ben, nobody, operator, later}) => {
  let count = 0;
  const register = username => nobody('users/', {username, password: 'hunter2', email: `${++count}@example.org`});
  const logIn = (emailOrUsername, password = 'hunter2') => nobody('LogInAsyncCaseInsensitive', {emailOrUsername, password});
  anna.watches('users/me');

  await register('Zoe'), await register('Zoé'), await register('ZOE'), await register('Al');
  await anna.only('ChangeUsername', {username: 'ANNA'});
  await logIn('anna'), await logIn('Anna@Example.org'), await logIn('Anna', 'hunter3');
  await anna('ChangeUsername', {username: 'zoe'});
  await anna('ChangeUsername', {username: 'Annie'});
  await logIn('Annie'), await logIn('anna');
  await register('Anna');

  await anna.only('MarkUserForDeletion', {emailOrUsername: 'Annie', password: 'a guess'});
  await anna('MarkUserForDeletion', {emailOrUsername: 'Ben', password: 'hunter2'});
  await ben.only('MarkUserForDeletion', {emailOrUsername: 'Annie', password: 'hunter2'});
  await anna('MarkUserForDeletion', {emailOrUsername: 'Annie', password: 'hunter2'});
  await later(2 * DAY);
  for (let i = 0; i < 2; i++) await anna('ValidateAndUpdateUserVersion', {currentVersion: 7, utcOffsetMinutes: 60});

  const codeFor = async emailOrUsername => (await operator.only('MakePasswordResetCode', {emailOrUsername})).code;
  const setPassword = (code, newPassword) => nobody('ResetPasswordWithCode', {emailOrUsername: 'Annie', code, newPassword});
  await nobody('RequestPasswordResetCode', {emailOrUsername: 'Annie'});
  await setPassword('none', 'stolen');
  const code = await codeFor('annie');
  await setPassword(await codeFor('annie') === code ? code : 'another', 'hunter4');
  await setPassword(code, 'again');
  await logIn('Annie'), await logIn('Annie', 'hunter4');
  await setPassword(await codeFor('annie'), 'short'), await later(2 * DAY), await setPassword(code, 'too late');

  const visit = {username: 'Annie', reason: 'Her truck is gone'};
  await ben('AdminImpersonatePlayer', visit);
  evening.backend.sql(`UPDATE "_User" SET "isAdmin" = true WHERE username = 'Ben'`);
  const {sessionToken} = await ben.only('AdminImpersonatePlayer', visit), asAnnie = {called: 'Ben as Annie', session: sessionToken, from: ben.from};
  await evening.act(asAnnie, 'users/me');
  await ben.only('AdminEndImpersonation', {sessionToken});
  await evening.act(asAnnie, 'users/me');
  await ben('logout/', {}), await ben('users/me');
};
