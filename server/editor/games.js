import { randomBytes, randomInt } from 'node:crypto'
import { KnownFiles, fileIn } from './known_files.js'
import cut from '../cut.js'
import proxy from '../proxy.js'

const LETTERS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'  // without letters and digits that look alike
const CODE_LENGTH = 6
const ASK_LIMIT = 120_000           // ms for an answer of the game, in which the player may have to pick an object
const KEPT = 10 * 60_000            // ms in which a game that has lost its connection can come back
const CODE_GOOD = 60 * 60_000       // ms, so that somebody who has seen a code on a screen can't use it the next day
// Ms without a request, after which a page counts as closed. Open pages ask for news each second.
const PAGE_SILENCE = 5_000
const { PLAYERS } = proxy
const TRIES = 2 * PLAYERS, TRIES_EACH = 60_000  // the codes that one address may try; the ms after which it may try again
const MOST_FROM_ADDRESS = 12 * PLAYERS, MOST_GAMES = Math.max(1_000, 2 * MOST_FROM_ADDRESS)
// Reading a long message delays everybody, so a game may only send long ones when a page has asked for something.
const LONGEST_UNASKED = 4 << 20
const MOST_OBJECTS = 256 << 10      // characters of a level's list of objects
const MOST_PAGES = 20               // pages of one game. With more, the oldest one has to be paired again
const LONGEST_ID = 100              // characters of a request's id
// The assistant's requests, steps and characters of a result that are kept for a page until it asks. Results are kept as
// text, since parsed values take 25 times as much memory.
const KEPT_REQUESTS = 10, KEPT_STEPS = 50, MOST_RESULT = 256 << 10

// Everything that is kept for pages counts for the address of the game that has sent it: scripts, objects, and the
// assistant's answers. Otherwise a stranger could fill the memory with invented games.
// Characters of two bytes each.
const KEPT_FOR_ADDRESS = (2 << 20) * PLAYERS, KEPT_FOR_ALL = Math.max(128 << 20, 2 * KEPT_FOR_ADDRESS)
const RECKONED_EVERY = 64 << 10     // after so many bytes from a game, its texts are counted again

const AWAY = 203  // the HTTP status of an answer that comes from this service instead of the game, which can't be reached

const secret = () => randomBytes(24).toString('base64url')
const refusal = (status, message) => Object.assign(new Error(message), { status })

// A game that is connected, or that may come back.
class Game {
    constructor(code) {
        this.id = secret()
        this.setCode(code)
        this.resumeToken = secret()
        this.pages = new Set()
        this.waiting = new Map()
        this.files = new KnownFiles()
        this.objects = null     // the objects of the level, as text
        this.asked = new Map()  // requests to the assistant: their progress and their answer
        this.unreckoned = 0     // bytes that have arrived since the texts were last counted
        this.lastLogSeq = 0
        this.lastAsked = 0
        this.attached = false
        this.lostAt = Date.now()
    }

    get isAway() {
        return this.socket?.readyState !== 1
    }

    get letters() {
        const answers = [...this.asked.values()].reduce((sum, { steps, result }) => sum + steps.reduce((all, step) => all + step.text.length, result?.length ?? 0), 0)
        return this.files.letters + (this.objects?.length ?? 0) + answers
    }

    // Frees memory. Pages ask the game itself then, as long as it is connected.
    forgetTexts() {
        this.files.forget()
        this.objects = null
        this.asked.clear()
    }

    setCode(code) {
        this.code = code
        this.codeEnds = Date.now() + CODE_GOOD
    }

    send(message) {
        if (this.socket?.readyState === 1) this.socket.send(JSON.stringify(message))
    }

    // Answers a page's request with { status, body }.
    async answer(method, path, body) {
        this.lastAsked = Date.now()
        if (method === 'GET' && path === '/api/objects' && this.objects) {
            this.send({ t: 'objectsRequest' })  // gets a newer list for the next request, since authors ask while they type
            return { status: this.isAway ? AWAY : 200, body: { objects: JSON.parse(this.objects) } }
        }
        const file = fileIn(method, path, body), reads = method === 'GET'
        if (file && this.isAway) {
            const content = this.files.read(file.path)
            if (reads && content !== undefined) return { status: AWAY, body: { path: file.path, content } }
            if (!reads && this.files.leave(file)) return { status: AWAY, body: { ok: true } }
        }
        if (!file || reads) return this.ask(method, path, body)
        this.files.begin(file)
        const answer = await this.ask(method, path, body)
        if (answer.status === 200) this.files.done(file)
        return answer
    }

    ask(method, path, body) {
        this.setAttached(true)
        if (this.isAway) throw refusal(502, 'The game can\'t be reached.')
        const id = secret()
        return new Promise((resolve, reject) => {
            const timer = setTimeout(() => this.settle(id, null, refusal(504, 'The game did not answer.')), ASK_LIMIT)
            this.waiting.set(id, { resolve, reject, timer })
            this.send({ t: 'req', id, method, path, body })
        })
    }

    settle(id, answer, error) {
        const asked = this.waiting.get(id)
        if (!asked) return
        this.waiting.delete(id)
        clearTimeout(asked.timer)
        if (error) asked.reject(error)
        else asked.resolve(answer)
    }

    // A request to the assistant. The game sends its answers at any time, so they are kept until the page asks.
    requestOf(id) {
        if (typeof id !== 'string' || !id || id.length > LONGEST_ID) return { steps: [] }
        if (!this.asked.has(id)) this.asked.set(id, { steps: [], result: null })
        if (this.asked.size > KEPT_REQUESTS) this.asked.delete(this.asked.keys().next().value)
        return this.asked.get(id)
    }

    newsOf(id) {
        this.lastAsked = Date.now()
        const news = this.asked.get(id)
        if (!news) throw refusal(404, 'The game knows nothing of this request any more.')
        if (!news.result && this.isAway) throw refusal(502, 'The game can\'t be reached.')
        return { steps: news.steps, result: JSON.parse(news.result) }
    }

    setAttached(attached) {
        if (this.attached === attached) return
        this.attached = attached
        this.send({ t: 'ideStatus', attached })
    }

    take(message) {
        const logs = message.t === 'log' ? [message] : message.t === 'logs' && Array.isArray(message.entries) ? message.entries : []
        if (message.t === 'res') {
            if (message.status === 202 && this.waiting.has(message.id)) this.requestOf(message.body?.requestId)
            this.settle(message.id, { status: message.status, body: message.body })
        }
        const request = this.asked.get(message.requestId)  // undefined if no page waits for it
        if (message.t === 'aiProgress' && request) {
            request.steps.push({ text: cut(String(message.text), 300) })
            if (request.steps.length > KEPT_STEPS) request.steps.shift()
        }
        if (message.t === 'aiResult' && request) {
            const result = JSON.stringify(message)
            request.result = result.length <= MOST_RESULT ? result : '{"ok":false,"message":"The answer is too long."}'
        }
        if (message.t === 'objects') {
            const objects = Array.isArray(message.objects) ? JSON.stringify(message.objects) : ''
            this.objects = objects.length <= MOST_OBJECTS ? objects : null
        }
        for (const left of this.files.take(message)) this.send(left)
        if (message.t === 'ping') this.send({ t: 'pong' })
        if (logs.length) {
            for (const line of logs) if (Number.isFinite(line?.seq)) this.lastLogSeq = Math.max(this.lastLogSeq, line.seq)
            this.send({ t: 'logAck', seq: this.lastLogSeq })
        }
    }

    lose(socket) {
        if (this.socket !== socket) return
        this.socket = null
        this.lostAt = Date.now()
        for (const id of [...this.waiting.keys()]) this.settle(id, null, refusal(502, 'The game can\'t be reached.'))
    }
}

export class Games {
    all = new Map()    // by the token with which a game comes back
    pages = new Map()  // by the secret that the page got when it was paired
    tries = new Map()  // codes that were tried, by address

    constructor() {
        setInterval(() => this.tidy(), 1_000).unref()
    }

    newCode() {
        const taken = new Set([...this.all.values()].map(game => game.code))
        for (;;) {
            const code = Array.from({ length: CODE_LENGTH }, () => LETTERS[randomInt(LETTERS.length)]).join('')
            if (!taken.has(code)) return code
        }
    }

    renewCode(game) {
        game.setCode(this.newCode())
        game.send({ t: 'code', ...this.describe(game) })
    }

    describe(game) {
        return { code: game.code, url: `${this.address}/?code=${game.code}`, expiresAt: game.codeEnds }
    }

    // Handles a game's new connection. Its first message says whether the game is new or comes back.
    welcome(socket, address) {
        let game = null
        socket.on('error', () => socket.terminate())
        socket.on('close', () => game?.lose(socket))
        // An error in a message closes the sender's connection, but doesn't end the service.
        socket.on('message', data => {
            try {
                if (data.length > LONGEST_UNASKED && !game?.waiting.size) throw refusal(413, 'That is too large.')
                hear(JSON.parse(data))
                if (game && (game.unreckoned += data.length) > RECKONED_EVERY) this.makeRoom(game)
            } catch {
                socket.terminate()
            }
        })
        const hear = message => {
            if (!message || typeof message !== 'object') return
            if (game) {
                if (message.t === 'newCode') this.renewCode(game)
                else if (message.t === 'bye') this.forget(game)
                else game.take(message)
                return
            }
            const reject = (reason, text) => socket.send(JSON.stringify({ t: 'rejected', reason, message: text }))
            if (message.protocol !== 1) return reject('protocol', 'This game needs another version of the script editor.')
            const resumes = message.t === 'resume'
            const known = resumes ? this.all.get(message.resumeToken) : null
            if (resumes && !known) return reject('unknown_session', '')
            const neighbours = [...this.all.values()].filter(each => each.address === address)
            if (!known && (this.all.size >= MOST_GAMES || neighbours.length >= MOST_FROM_ADDRESS)) return reject('full', 'The script editor has no room left.')
            game = known ?? new Game(this.newCode())
            if (!known) game.files.take(message)
            this.all.set(game.resumeToken, game)
            const former = game.socket
            game.lose(former)  // pages that wait for its answers are told at once that they won't come
            former?.terminate()
            Object.assign(game, { socket, address })
            game.send({
                t: known ? 'resumed' : 'paired', ...this.describe(game), sessionId: game.id, resumeToken: game.resumeToken,
                ...(known && { ideAttached: game.attached, lastLogSeq: game.lastLogSeq }),
            })
        }
    }

    // Frees memory by forgetting the files of the game with the most text: first among the games at the sender's address,
    // then among all.
    makeRoom(sender) {
        sender.unreckoned = 0
        const sizes = [...this.all.values()].map(game => ({ game, letters: game.letters })).sort((a, b) => b.letters - a.letters)
        const own = sizes.filter(({ game }) => game.address === sender.address)
        for (const [some, most] of [[own, KEPT_FOR_ADDRESS], [sizes, KEPT_FOR_ALL]]) {
            let sum = some.reduce((all, { letters }) => all + letters, 0)
            for (const { game, letters } of some) {
                if (sum <= most) break
                game.forgetTexts()
                sum -= letters
            }
        }
    }

    forget(game) {
        game.lose(game.socket)
        this.all.delete(game.resumeToken)
        for (const page of game.pages) this.pages.delete(page)
    }

    // Ends the service for all games, and tells them not to connect again.
    end(reason, message) {
        for (const game of [...this.all.values()]) {
            game.send({ t: 'ended', reason, message })
            game.socket?.close()
            this.forget(game)
        }
    }

    // Returns the secret that the page sends with all later requests. Each code can be used by one page only; then the game
    // shows a new one.
    pair(code, address) {
        const tried = this.tries.get(address) ?? 0
        if (tried >= TRIES) throw refusal(429, 'Too many codes were tried. Wait a minute.')
        const game = [...this.all.values()].find(each => each.code === code.toUpperCase())
        if (!game) {
            this.tries.set(address, tried + 1)
            if (!tried) setTimeout(() => this.tries.delete(address), TRIES_EACH).unref()
            throw refusal(404, 'No game has this code.')
        }
        const page = secret(), [oldest] = game.pages
        if (game.pages.size === MOST_PAGES) this.pages.delete(oldest), game.pages.delete(oldest)
        game.pages.add(page)
        this.pages.set(page, game)
        this.renewCode(game)
        return page
    }

    of(page) {
        const game = this.pages.get(page)
        if (!game) throw refusal(401, 'This page is not paired with a game.')
        return game
    }

    tidy() {
        const now = Date.now()
        for (const game of [...this.all.values()]) {
            if (!game.socket && now - game.lostAt > KEPT) this.forget(game)
            else if (now - game.lastAsked > PAGE_SILENCE) game.setAttached(false)
            if (now > game.codeEnds && !game.isAway) this.renewCode(game)
        }
    }
}
