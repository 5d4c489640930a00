// What the operator has to mend. They read this alone, without a stack: what is wrong, and what to do.
module.exports = class Trouble extends Error {};
