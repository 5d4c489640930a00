// Mails to players. GRAVELMAW_MAIL="smtps://name:password@mail.example.org game@example.org" names the server and the sender.
const nodemailer = require('nodemailer');

const [server, from] = (process.env.GRAVELMAW_MAIL ?? '').split(' ');
delete process.env.GRAVELMAW_MAIL;  // it holds a password, and other programs are started from here
const transport = server ? nodemailer.createTransport(server, {from: `Gravelmaw <${from}>`}) : null;

// What a server says of a failure may hold the mail.
const log = error => console.error('mail', error.code ?? '', error.responseCode ?? '');

// Throws when no mail can be sent now, whoever it is for.
async function check() {
  try {
    await transport.verify();
  } catch (error) {
    log(error);
    throw new Parse.Error(Parse.Error.OTHER_CAUSE, 'The mail with the code cannot be sent now. Try again later.');
  }
}

// One person's address. Others would be lists or groups to a mail server: "a@example.org, b@example.org".
const isAddress = text => /^[^\s@,;:<>()[\]\\"]+@[\p{L}\p{N}.-]+$/u.test(text);

// Nobody waits for it: how long it takes would tell whether there is such a player.
const send = (to, subject, text) => void (isAddress(to) && transport.sendMail({to, subject, text}).catch(log));

module.exports = {canSend: Boolean(server), check, isAddress, send};
