// Loaded into a backend before all else: from then on its clock runs ahead by as many milliseconds as the tests send.
const Real = Date;
let ahead = 0;

globalThis.Date = class Date extends Real {
  constructor(...parts) {
    if (parts.length) super(...parts);
    else super(Real.now() + ahead);
  }
  static now() {
    return Real.now() + ahead;
  }
};

process.on('message', milliseconds => {
  ahead = milliseconds;
  process.send('set');
});
