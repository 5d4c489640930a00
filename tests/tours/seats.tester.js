const {execFileSync} = require('node:child_process')
const fs = require('node:fs')
const path = require('node:path')
const {look, open, until, expect} = require('./tester')

const folder = path.dirname(process.env.GRAVELMAW_QA_REPORTS)
const run = (program, ...words) => execFileSync(`server/qa/${program}`, [folder, ...words], {encoding: 'utf8', maxBuffer: 1 << 26})

// Asks the game at this seat, through the service
const ask = (seat, path, body) => JSON.parse(body ? run('ask', seat, path, JSON.stringify(body)) : run('ask', seat, path))
const call = (seat, name, args = {}, timeout_s) => {
    const answer = ask(seat, '/tools/call', {name, args, timeout_s})
    expect(!answer.error, `${seat}, ${name}: ${answer.error} ${answer.message ?? ''}`)
    return answer
}
const play = (seat, ...steps) => call(seat, 'play', {steps: steps.join('\n')}, 120)

look(async host => {
    const guest = await open(host.home.replace('/home/', '/guest/home/'), host.pictures)
    const seats = run('seats', 'host', 'guest').trim().split('\n').map(line => line.match(/^(\w+): .*SNAGWIRE_JOIN_TOKEN=(\w+)/).slice(1))
    expect((await host.fetchIt('/tools/call', {name: 'place'})).status === 409, 'without a seat no tool answers')
    expect((await host.fetchIt('/controlled-session/join', {join_token: 'wrong'})).status === 502, 'a seat needs its word')
    for (const [seat, join_token] of seats) {
        const joined = await (seat === 'host' ? host : guest).ask('/controlled-session/join', {join_token})
        expect(joined.seat === seat, `the seat is ${seat}`)
    }
    expect(ask('guest', '/controlled-session').seat === 'guest', 'nobody is asked whether the program may look in')

    play('host', 'tap "HOST A MATCH"', 'wait 0.3', 'tap HOST', 'expect scene MultiplayerLobby 50')
    play('guest', 'tap "FIND A MATCH"', 'expect text "Anna   1/8   Level 1" 50', 'tap "Anna   1/8   Level 1"')
    await until('both', async () => ['host', 'guest'].every(seat => call(seat, 'players').sort().join() === 'Anna,Ben'))
    play('host', 'wait 3', 'tap "START MATCH"')
    await until('the arena', async () => ['host', 'guest'].every(seat => call(seat, 'place').scene === 'level_01'))
    play('guest', 'expect truck speed 0 3', 'wait 5', 'press throttle')
    await until('a truck that drives', async () => call('guest', 'truck').kmh > 10)
    await guest.picture('/capture?scale=1', 'guest.jpg')

    // Each game plays a test of its own, and they compare what they see: both have the trucks at the same places.
    const script = (seat, text) => {
        fs.writeFileSync(`${folder}/${seat}.script`, text)
        return `${seat}=${folder}/${seat}.script`
    }
    const compared = run('party', script('host', `
        ScriptTest.Step("tell");
        var places = new List<string>();
        var trucks = await new Search("type=CarController").IncludeOffScreen().FindAll();
        foreach (var truck in trucks) {
            var at = truck.sceneObject.transform.position;
            places.Add(at.x + " " + at.z);
        }
        ScriptTest.Share("trucks", string.Join(";", places));
        await ScriptTest.Barrier("compared");`), script('guest', `
        var theirs = (await ScriptTest.Shared("trucks")).Split(';');
        ScriptTest.Step("compare");
        var trucks = await new Search("type=CarController").IncludeOffScreen().FindAll();
        if (trucks.Length != theirs.Length) throw new Exception("The host has " + theirs.Length + " trucks, the guest " + trucks.Length);
        foreach (var text in theirs) {
            var place = text.Split(' ');
            var nearest = 1000.0;
            foreach (var truck in trucks) {
                var at = truck.sceneObject.transform.position;
                var x = at.x - double.Parse(place[0]);
                var z = at.z - double.Parse(place[1]);
                nearest = Math.Min(nearest, Math.Sqrt(x * x + z * z));
            }
            if (nearest > 15) throw new Exception("No truck is near " + text);
        }
        await ScriptTest.Barrier("compared");`))
    expect(compared.match(/Test run \w+: passed/g)?.length === 2, compared)

    // So do tours.
    const tour = (seat, ...lines) => {
        fs.writeFileSync(`${folder}/${seat}.tour`, lines.join('\n'))
        return `${seat}=${folder}/${seat}.tour`
    }
    const report = run('party', tour('host', 'step Meet', 'share word "the \\"red\\" one"', 'hear answer', 'barrier met'),
        tour('guest', 'hear word', 'share answer "${word}, yes"', 'barrier met'))
    expect(report.includes('share answer "the \\"red\\" one, yes"') && report.match(/: passed/g).length === 3, report)

    const wrong = ask('host', '/tools/call', {name: 'play', args: {step: 'wait 1'}})
    expect(wrong.message === 'unknown arg "step"; play takes {steps}', JSON.stringify(wrong))
    expect(ask('host', '/tools/call', {name: 'play', args: {steps: 'wait 60'}, timeout_s: 1}).error === 'timeout', 'a tool has its time')
    await guest.ask('/controlled-session/leave', '')
    expect((await guest.fetchIt('/tools/call', {name: 'place'})).status === 409, 'the seat is free')
})
