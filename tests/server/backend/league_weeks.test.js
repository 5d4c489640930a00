// Five players race in a league for a week. Meanwhile its owner changes, hides and deletes whatever she can, answers get
// lost, and the server is restarted. Three backends on one database serve the players. Their answers are compared with the
// class Pencil, a short calculation of what each player should have.
const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const {Backend, bytes} = require('./backend');

const DAY = 24 * 3600 * 1000;
const BOARDS = {FREESTYLE: 'Freestyle', DRAGRACE: 'Drag'};
const RACERS = ['Ben', 'Carla', 'Dora', 'Emil', 'Fay'];

let backend;
before(async () => {
  backend = await Backend.start();
  await backend.share(2);
});
after(() => backend.stop());

const call = (as, name, parameters) => backend.result(as, name, parameters);

// Random numbers that are the same in each run.
class Dice {
  constructor(seed) {
    this.state = seed;
  }
  below(most) {
    this.state = this.state * 48271 % 2147483647;
    return this.state % most;
  }
  shuffled(list) {
    return list.map(one => [this.below(1e6), one]).sort(([a], [b]) => a - b).map(([, one]) => one);
  }
}

// Calculates the standings: ten points for the first in an event, nine for the second, and so on. Of equal runs, the earlier
// one leads.
class Pencil {
  results = [];  // the best run of each player in each event, ordered by time
  reached = new Map(RACERS.map(name => [name, new Set()]));

  write(name, event, score) {
    const isBetter = other => event.mode === 'DRAGRACE' ? score < other : score > other;
    const known = this.results.find(one => one.name === name && one.event === event);
    this.reached.get(name).add(event);
    if (known && !isBetter(known.score)) return;
    this.results = [...this.results.filter(one => one !== known), {name, event, score}];
  }

  standings() {
    const points = new Map();
    for (const event of new Set(this.results.map(one => one.event))) {
      const sign = event.mode === 'DRAGRACE' ? 1 : -1, board = this.results.filter(one => one.event === event).sort((a, b) => sign * (a.score - b.score));
      board.forEach(({name}, index) => points.set(name, (points.get(name) ?? 0) + Math.max(10 - index, 0)));
    }
    const last = name => this.results.findLastIndex(one => one.name === name);
    return [...points].sort(([a, of], [b, other]) => other - of || last(a) - last(b));
  }
}

class Week {
  constructor(seed, {published, days}) {
    Object.assign(this, {dice: new Dice(seed), pencil: new Pencil(), seed, sent: 0, deleted: new Set(), withoutRaces: new Set(), live: {published, days}, kept: []});
  }

  async begin() {
    const names = ['Anna', ...RACERS], sessions = await Promise.all(names.map(name => backend.join(`${name}${this.seed}`)));
    this.as = Object.fromEntries(names.map((name, index) => [name, sessions[index]]));
    this.live.events = await Promise.all(['FREESTYLE', 'DRAGRACE', 'FREESTYLE', 'DRAGRACE'].map(mode => this.newEvent(mode)));
    this.edited = {...this.live};
    this.id = (await this.save()).levelGroupId;
    this.start = (await this.look()).rotationStart;
  }
  look(as = this.as.Ben) {
    return call(as, 'GetLevelGroup_v3', {levelGroupId: this.id});
  }

  // ---- The owner

  publish(more) {
    const content = {gameModes: [1, 2], gameModeData: {FREESTYLE: 1, DRAGRACE: 1}, levelDataBytes: bytes(9), levelDataBytesBinary: bytes(9), isPublished: true};
    return call(this.as.Anna, 'SaveLevel_v6', {name: 'Pit', ...content, ...more});
  }
  isThere(event) {
    return !(event.mode === 'DRAGRACE' && this.withoutRaces.has(event.level));
  }
  async newEvent(mode) {
    return {level: (await this.publish()).level.objectId, mode};
  }
  save() {
    const {events, published, days} = this.edited;
    return call(this.as.Anna, 'SaveLevelGroup', {
      levelGroupId: this.id ?? '', displayName: 'Dusty', published, resetPeriodDays: days, levelIds: events.map(one => one.level), gameModes: events.map(one => one.mode),
    });
  }
  // In a public league with seasons, changes apply from the next season on.
  async change(more) {
    // The league's editor only shows events that still exist.
    const edited = {...this.edited, ...more}, events = edited.events.filter(one => this.isThere(one));
    if (!events.length) return;
    this.edited = {...edited, events};
    await this.save();
    if (!this.live.published || !this.live.days) this.live = {...this.live, ...this.edited};
  }
  any() {
    return this.dice.shuffled(this.edited.events.filter(one => !this.deleted.has(one.level)))[0];
  }

  acts() {
    return {
      reorders: () => this.change({events: this.dice.shuffled(this.edited.events)}),
      turnsRound: () => this.change({events: this.edited.events.toReversed()}),
      adds: async () => this.change({events: [await this.newEvent('FREESTYLE'), ...this.edited.events]}),
      removes: () => this.change({events: this.edited.events.slice(1)}),
      takesItBack: () => this.change({events: this.live.events}),
      hides: () => call(this.as.Anna, 'SetLevelHidden_v3', {level: this.any().level, isHidden: true}),
      deletes: async () => {
        const {level} = this.any();
        await call(this.as.Anna, 'DeleteLevel_v3', {level});
        this.deleted.add(level);
      },
      goesBackToADraft: async () => {
        const {level} = this.any();
        await this.publish({level, isPublished: false, gameModeData: {}});
      },
      dropsAMode: async () => {
        const {level} = this.any();
        await this.publish({level, gameModeData: {FREESTYLE: 1}});
        this.withoutRaces.add(level);
      },
      publishesAnew: async () => {
        const {level} = this.any();
        await this.publish({level, name: 'Pit, mended'});
        this.withoutRaces.delete(level);
      },
      leaves: () => call(this.as.Anna, 'MarkUserForDeletion', {emailOrUsername: `Anna${this.seed}`, password: 'hunter2'}),
      ...(this.live.published && this.live.days && {
        shortens: () => this.change({days: 1}),
        lengthens: () => this.change({days: 30}),
        neverEnds: () => this.change({days: 0}),
        makesItPrivate: () => this.change({published: false}),
        makesItPublic: () => this.change({published: true}),
      }),
    };
  }

  // ---- The racers

  // Chooses an event that the league lets this player drive: one that they have reached, or the next one.
  choose(name) {
    const reached = this.pencil.reached.get(name), there = this.live.events.filter(one => this.isThere(one));
    const next = there.find(one => !reached.has(one)), open = there.filter(one => reached.has(one) || one === next);
    return next && this.dice.below(3) ? next : open[this.dice.below(open.length)];
  }
  send({name, index, event, score, runId}) {
    return backend.call('SubmitLevelGroupRun_v3', {
      levelGroupId: this.id, level: event.level, levelIndex: index, levelScore: score, gamemode: BOARDS[event.mode], limit: 10, rotationStart: this.start, runId,
    }, this.as[name]);
  }
  async arrive(run) {
    const {result, code, error} = await this.send(run);
    if (!this.live.events.includes(run.event)) return assert.equal(error, 'This event is no longer part of the league.');
    assert.equal(code, undefined, `${run.name}: ${error}`);
    this.pencil.write(run.name, run.event, run.score);
    if (this.dice.below(3) === 0) assert.deepEqual((await this.send(run)).result, result, 'its answer was lost');
  }

  async day(acts) {
    for (const run of this.kept.splice(0)) await this.arrive(run);
    const runs = this.dice.shuffled(RACERS).flatMap(name => {
      const event = this.choose(name), index = this.live.events.indexOf(event);
      return event ? {name, event, index, score: 2000 + this.dice.below(8) * 100, runId: `${this.seed} ${++this.sent}`} : [];
    });
    for (const act of acts) await this.acts()[act]();  // the owner acts while the players drive
    for (const run of runs)
      // The player has no connection until tomorrow, and sends the run then.
      if (this.dice.below(6) === 0) this.kept.push(run);
      else await this.arrive(run);
    const {leaderboard} = await call(this.as.Ben, 'GetLevelGroupStandings', {levelGroupId: this.id});
    assert.deepEqual(leaderboard.map(row => [row.user.username.replace(/\d+$/, ''), row.Points]), this.pencil.standings(), acts.join(', '));
  }

  async claim() {
    const podium = this.pencil.standings().slice(0, 3).map(([name]) => name);
    for (const name of RACERS) {
      const rank = podium.indexOf(name) + 1, {rewards} = await call(this.as[name], 'GetUnclaimedLeaguePodiums', {});
      assert.deepEqual(rewards.map(one => [one.rank, one.rotationDays]), rank ? [[rank, 7]] : [], name);
      const ask = claimId => call(this.as[name], 'ClaimLevelGroupReward', {levelGroupId: this.id, rotationStart: this.start, claimId});
      // Three requests at the same moment, each to another backend.
      const ids = ['one', 'another', 'a third'], answers = await Promise.all(ids.map(ask));
      assert.deepEqual(answers.filter(one => one.granted), rank ? [{granted: true, rank}] : [], name);
      const granted = list => list.map(one => one.granted);
      assert.deepEqual(granted(await Promise.all(ids.map(ask))), granted(answers), 'asked again');
    }
  }
}

const LEAGUES = {'a public league': {published: true, days: 7}, 'a private one': {published: false, days: 7}, 'one that never ends': {published: true, days: 0}};
Object.entries(LEAGUES).forEach(([what, settings], index) => test(`${what} keeps what was won in it`, async () => {
  const week = new Week(index + 1, settings);
  await week.begin();
  const acts = week.dice.shuffled(Object.keys(week.acts()));
  for (let day = 0; day < 7; ++day) {
    await week.day(acts.splice(0, 2));
    if (!index && day === 3) await backend.restart();
    await backend.setClock(Math.floor(backend.now() / DAY + 1) * DAY + 1000);
  }
  if (!settings.days) return;
  for (const run of week.kept) assert.equal((await week.send(run)).error, 'The season of this run is over.');
  await week.claim();
}));
