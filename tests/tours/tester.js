// Helpers for programs that look into a game while a tour plays it. tools/tours starts NAME.tester.js together with
// NAME.tour.
const fs = require('node:fs')

const pause = ms => new Promise(resolve => setTimeout(resolve, ms))

async function until(what, get) {
    for (const latest = Date.now() + 300_000;; await pause(50)) {
        const found = await get()
        if (found) return found
        if (Date.now() > latest) throw new Error(`Waited in vain for ${what}`)
    }
}

const expect = (truth, what) => { if (!truth) throw new Error(`Not so: ${what}`) }

const opened = []  // the games that were opened. They continue when the visit is over

// Reads the key from a file of the game, like a tester's own program.
async function open(home, pictures) {
    const file = `${home}/remote.curl`
    const text = await until('the game', () => fs.existsSync(file) && fs.readFileSync(file, 'utf8').match(/^# (\S+)\nheader = "Authorization: (.*)"/))
    const [, address, key] = text
    const fetchIt = (path, body, headers = {Authorization: key}) =>
        fetch(address + path, {method: body === undefined ? 'GET' : 'POST', body: typeof body === 'object' ? JSON.stringify(body) : body, headers})
    const game = {
        home, address, key, pictures, fetchIt,
        async ask(path, body) {
            const answer = await fetchIt(path, body)
            const json = await answer.json()
            if (answer.status !== 200) throw new Error(`${path}: ${answer.status} ${JSON.stringify(json)}`)
            return json
        },
        async picture(path, name) {
            const answer = await fetchIt(path)
            const bytes = Buffer.from(await answer.arrayBuffer())
            expect(answer.status === 200 && bytes.length > 1000, `${path} gives a picture`)
            fs.writeFileSync(`${pictures}/${name}`, bytes)
            return bytes
        },
    }
    await until('the tour', async () => (await game.ask('/leave')).received)
    opened.push(game)
    return game
}

async function look(visit) {
    const [home, pictures] = process.argv.slice(2)
    const game = await open(home, pictures)
    let failure = ''
    try { await visit(game) } catch (error) { failure = error.stack; console.error(failure) }
    // The game may end before it has answered.
    await Promise.all(opened.map(each => each.fetchIt('/leave', failure).catch(() => {})))
    process.exit(failure ? 1 : 0)
}

module.exports = {look, open, until, expect, pause}
