// The program behind the command reset_code, which explains its use.
const fs = require('node:fs');
const path = require('node:path');

const [folder, emailOrUsername] = process.argv.slice(2);
const fail = why => { console.error(why); process.exit(1); };
if (!emailOrUsername) fail('reset_code FOLDER PLAYER');

async function main() {
  const {appId, masterKey} = JSON.parse(fs.readFileSync(path.join(folder, 'keys.json')));
  const url = new URL(fs.readFileSync(path.join(folder, 'address'), 'utf8'));
  // The backend only accepts the operator's requests from its own machine.
  if (!/^(localhost|127\..*|\[::1\])$/.test(url.hostname)) url.hostname = '127.0.0.1';
  const reply = await fetch(`${url}/functions/MakePasswordResetCode`, {
    method: 'POST', headers: {'X-Parse-Application-Id': appId, 'X-Parse-Master-Key': masterKey, 'Content-Type': 'application/json'},
    body: JSON.stringify({emailOrUsername}),
  });
  const {result, error} = await reply.json();
  if (!result) fail(error);
  console.log(`${result.code} is the code for ${result.username} (${result.email}). It works for a day.`);
}

main().catch(error => fail(error.message));
