// Loaded into the backend. A month passes within seconds here, so the limits for requests are switched off, for players as for addresses.
require('../../server/backend/cloud/tries').Tries.prototype.count = () => 0;
require('../../server/backend/database').LONGEST_STATEMENT = 60_000;
