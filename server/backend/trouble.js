// An error that the operator has to fix. Only its message is printed, without a stack: what is wrong, and what to do.
class Trouble extends Error {
  // Explains errors of the operating system that the operator can fix.
  static from(error) {
    if (error.code === 'ENOSPC') return new Trouble('The disk is full. Make room, and start the server again.');
    if (['EACCES', 'EPERM', 'EROFS'].includes(error.code)) return new Trouble(`This user may not use ${error.path}. Start the server as the one that it belongs to, or give it to this one with "sudo chown -R".`);
    return error;
  }
}

module.exports = Trouble;
