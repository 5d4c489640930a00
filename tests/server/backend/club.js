// Starts a whole server/start, and two games without a window that play one match after the other, until the relay is
// killed.
const assert = require('node:assert/strict');
const {execFileSync, spawn} = require('node:child_process');
const {once} = require('node:events');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const {setTimeout: sleep} = require('node:timers/promises');
const {Backend} = require('./backend');

const HERE = path.join(__dirname, '../../..');

const begin = (name, truck) => `keep time\nenter mode GameModeMainMenu\njoin ${name}\nown truck ${truck}\nenter mode GameModeMultiplayerMainMenu\nwait 1`;
const match = round => `
expect scene MultiplayerLobby 300
expect players 2
expect scene level_01 600
expect truck speed 0 3
wait 25
leave seconds 3000
press throttle
wait 3
release throttle
picture driving_${round}.png
expect text "Connection lost — the session could not be rejoined." 3000
picture menu_${round}.png
wait 1
keys Return
wait 1`;
const TOURS = {
  Anna: rounds => begin('Anna', 74) + rounds.map(round => `\ntap "HOST A MATCH"\nwait 0.3\ntap HOST${match(round).replace('players 2', 'players 2\nwait 3\ntap "START MATCH"')}`).join(''),
  Ben: rounds => begin('Ben', 33) + rounds.map(round => `\ntap "FIND A MATCH"\nexpect text "Anna   1/8   Level 1" 600\ntap "Anna   1/8   Level 1"${match(round)}`).join(''),
};

const said = ({log}) => fs.readFileSync(log, 'utf8');

class Club {
  static async open(rounds) {
    const club = Object.assign(new Club(), {folder: fs.mkdtempSync(path.join(os.tmpdir(), 'club_')), games: []});
    fs.chmodSync(club.folder, 0o711);  // accessible, since the database may run as another user
    const port = 20_000 + process.pid % 10_000, env = {
      ...process.env, PORT: String(port), GRAVELMAW_PLAYERS_PER_ADDRESS: '1000', NODE_OPTIONS: `--require ${path.join(HERE, 'tests/game/players_month.js')}`,
    };
    club.server = spawn('setpriv', ['--pdeathsig=TERM', path.join(HERE, 'server/start'), club.folder, '127.0.0.1'], {env, stdio: ['ignore', 'pipe', 'inherit']});
    const [said] = await once(club.server.stdout, 'data'), [, address] = String(said).match(/--with (\S+)/);
    const {appId, dotNetKey} = JSON.parse(fs.readFileSync(path.join(club.folder, 'keys.json')));
    club.backend = Object.assign(new Backend(), {url: `http://${address.split('#')[0]}/parse`, id: appId, key: dotNetKey});
    for (const name in TOURS) club.startGame(name, address, Array.from({length: rounds}, (_, round) => round));
    return club;
  }

  startGame(name, address, rounds) {
    // Shared with the tours, since making these files takes long.
    const own = path.join(this.folder, name), tour = `${own}.tour`, made = path.join(HERE, 'build/made');
    fs.mkdirSync(path.join(own, 'cache/Gravelmaw'), {recursive: true});
    fs.mkdirSync(made, {recursive: true});
    fs.symlinkSync(made, path.join(own, 'cache/Gravelmaw/made'));
    fs.writeFileSync(tour, TOURS[name](rounds));
    const env = {...process.env, XDG_DATA_HOME: own, XDG_CACHE_HOME: path.join(own, 'cache'), LP_NUM_THREADS: '1'};
    const args = ['--pdeathsig=KILL', path.join(HERE, 'build/release/gravelmaw'), '--headless', '--tour', tour, '--pictures', own, '--with', address];
    const log = fs.openSync(`${own}.log`, 'w'), game = spawn('setpriv', args, {env, cwd: HERE, stdio: ['ignore', log, log]});
    this.games.push({name, own, game, log: `${own}.log`});
  }

  // Waits until both games have taken this picture. Returns the seconds.
  async see(picture, most) {
    const began = Date.now();
    for (const one of this.games) {
      while (!fs.existsSync(path.join(one.own, `${picture}.png`))) {
        assert.ok(one.game.exitCode === null && Date.now() - began < most * 1000, `${one.name} doesn't come to ${picture}:\n${said(one).split('\n').slice(-20).join('\n')}`);
        await sleep(100);
      }
      one.heard = said(one).length;
    }
    return (Date.now() - began) / 1000;
  }
  // Checks that neither game has lost its connection since the last picture.
  stillDrive() {
    for (const one of this.games) assert.doesNotMatch(said(one).slice(one.heard), /Reconnect/, one.name);
  }

  // Kills the first of the server's processes that has this word in its command.
  kill(word) {
    const all = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], {encoding: 'utf8'}).trim().split('\n').map(line => line.trim().match(/^(\d+) +(\d+) (.*)$/).slice(1));
    const isOurs = parent => parent !== '0' && (parent === String(this.server.pid) || isOurs(all.find(([pid]) => pid === parent)?.[1] ?? '0'));
    const [pid] = all.find(([, parent, command]) => command.includes(word) && !command.includes('bash') && isOurs(parent));
    process.kill(Number(pid), 'SIGKILL');
  }

  async close() {
    for (const {game} of this.games) game.kill('SIGKILL');
    this.server.kill('SIGTERM');
    await once(this.server, 'exit');
    fs.rmSync(this.folder, {recursive: true, force: true, maxRetries: 10, retryDelay: 100});
  }
}

module.exports = {Club};
