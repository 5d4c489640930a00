// How much one player, and all who play at one address, may have this server keep in a day. Accounts are free, so the address
// counts as well. What players of one kind fill leaves room for the next: uploads end first, then careers and records.
const {FOR_RECORDS, forUploads, room} = require('./files');
const {Tries} = require('./cloud/tries');
const {PLAYERS, addressOf} = require('./senders');

const DAY = 24 * 3600 * 1000, MOST_A_DAY = 1 << 30;  // bytes from one account, and at most a third of the room that is left

// `least`: a small one takes its place, too.
const share = (name, least, leaves) => ({sent: new Tries(name, MOST_A_DAY, DAY), least, leaves});
const SHARES = {
  uploads: share('uploaded', 32 << 10, forUploads),
  records: share('recorded', 1 << 10, () => FOR_RECORDS),  // a player who has used up their uploads can still save a script
  careers: share('careers', 1 << 10, () => FOR_RECORDS),   // and one who has used up everything else, their career
};

// False: there is none left.
function takeShare(kind, {account, address}, size) {
  const {sent, least, leaves} = SHARES[kind], free = Math.max(room() - leaves(), 0), bytes = Math.max(size, least);
  if (account && sent.count(account) + bytes > Math.min(free / 3, MOST_A_DAY)) return false;
  if (sent.count(address) + bytes > Math.min(free / 2, PLAYERS * MOST_A_DAY)) return false;
  for (const who of [account, address]) if (who) sent.add(who, bytes);
  return true;
}

// The account and address that this request came from.
const senderOf = request => ({account: request.auth?.user?.id ?? request.user?.id, address: addressOf(request)});

module.exports = {takeShare, senderOf};
