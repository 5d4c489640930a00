// Mails to players. GRAVELMAW_MAIL="smtps://name:password@mail.example.org game@example.org" names the server and the sender.
const nodemailer = require('nodemailer');

const [server, from] = (process.env.GRAVELMAW_MAIL ?? '').split(' ');
delete process.env.GRAVELMAW_MAIL;  // it holds a password, and other programs are started from here
const transport = server ? nodemailer.createTransport(server, {from: `Gravelmaw <${from}>`}) : null;

// Logs only the codes of an error, since the server's message may contain the mail.
const log = error => console.error('mail', error.code ?? '', error.responseCode ?? '');

// Throws if the mail server can't be reached. The answer is the same for every player.
async function check() {
  try {
    await transport.verify();
  } catch (error) {
    log(error);
    throw new Parse.Error(Parse.Error.OTHER_CAUSE, 'The mail with the code cannot be sent now. Try again later.');
  }
}

// Whether the text is the address of one person. Others would be lists or groups to a mail server: "a@example.org,
// b@example.org".
const isAddress = text => /^[^\s@,;:<>()[\]\\"]+@[\p{L}\p{N}.-]+$/u.test(text);

// The caller doesn't wait for the mail: the time it takes would reveal whether there is such a player.
const send = (to, subject, text) => void (isAddress(to) && transport.sendMail({to, subject, text}).catch(log));

module.exports = {canSend: Boolean(server), check, isAddress, send};
