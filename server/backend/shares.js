// Limits how many bytes one player, and all players at one address, can store on this server in a day. Accounts are free, so
// addresses have limits too. Each kind of data leaves some room for the next: when the disk fills up, uploads stop first,
// then careers and records.
const {forCareers, forRecords, forUploads, room} = require('./files');
const {Tries} = require('./cloud/tries');
const {PLAYERS, addressOf} = require('./senders');

const DAY = 24 * 3600 * 1000, MOST_A_DAY = 1 << 30;  // bytes from one account. Also never more than a third of the free room

// `least`: smaller data counts as so many bytes. `leaves`: free bytes that must remain on the disk.
const share = (name, least, leaves) => ({sent: new Tries(name, MOST_A_DAY, DAY), least, leaves});
const SHARES = {
  uploads: share('uploaded', 32 << 10, forUploads),
  records: share('recorded', 1 << 10, forRecords),  // a player who has used up their uploads can still save a script
  careers: share('careers', 1 << 10, forCareers),  // and a player who has used up both can still save their career
};

// Whether so many bytes more are within the limits of the player and of the address.
function fitsShare(kind, {account, address}, size) {
  const {sent, least, leaves} = SHARES[kind], free = Math.max(room() - leaves(), 0), bytes = Math.max(size, least);
  return (!account || sent.count(account) + bytes <= Math.min(free / 3, MOST_A_DAY)) && sent.count(address) + bytes <= Math.min(free / 2, PLAYERS * MOST_A_DAY);
}
// Counts the bytes, if they are.
function takeShare(kind, sender, size) {
  const {sent, least} = SHARES[kind], fits = fitsShare(kind, sender, size);
  if (fits) for (const who of [sender.account, sender.address]) if (who) sent.add(who, Math.max(size, least));
  return fits;
}

// The account and address that sent the request.
const senderOf = request => ({account: request.auth?.user?.id ?? request.user?.id, address: addressOf(request)});

module.exports = {fitsShare, takeShare, senderOf};
