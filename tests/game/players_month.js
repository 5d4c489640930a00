// A month passes in seconds: the backend counts nobody's requests meanwhile, and on a busy machine it may take its time.
require('../../server/backend/cloud/tries').Tries.prototype.isOver = () => false;
require('../../server/backend/database').LONGEST_STATEMENT = 60_000;
