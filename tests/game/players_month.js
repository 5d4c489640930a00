// Loaded into the backend. A month passes within seconds here, so the limits for requests are switched off.
require('../../server/backend/cloud/tries').Tries.prototype.isOver = () => false;
require('../../server/backend/database').LONGEST_STATEMENT = 60_000;
