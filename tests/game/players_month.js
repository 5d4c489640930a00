// A month passes in seconds: the backend counts nobody's requests meanwhile.
require('../../server/backend/cloud/tries').Tries.prototype.isOver = () => false;
