import { randomBytes, randomInt } from 'node:crypto'
import { KnownFiles, fileIn } from './known_files.js'
import proxy from '../proxy.js'

const LETTERS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'  // none looks like another
const CODE_LENGTH = 6
const ASK_LIMIT = 120_000           // ms; the player may be picking an object
const KEPT = 10 * 60_000            // for a game that has lost its line
const CODE_GOOD = 60 * 60_000       // whoever saw a code on somebody's screen can't use it the next day
const PAGE_SILENCE = 5_000          // a page asks for news each second
const { PLAYERS } = proxy
const TRIES = 2 * PLAYERS, TRIES_EACH = 60_000  // codes that one address may try
const MOST_FROM_ADDRESS = 12 * PLAYERS, MOST_GAMES = Math.max(1_000, 2 * MOST_FROM_ADDRESS)
// Reading a long message holds up everybody, so only what a page has asked for may be long.
const LONGEST_UNASKED = 4 << 20
const MOST_OBJECTS = 256 << 10      // of a level, as text
const MOST_PAGES = 20               // of one game; the oldest one has to be paired anew then
const LONGEST_ID = 100              // of a request, in letters
const KEPT_REQUESTS = 10, KEPT_STEPS = 50, MOST_RESULT = 256 << 10  // of the assistant, for a page that asks; as text, since values take 25 times as much

// All that is kept for pages counts for the address from which it came: scripts, objects, and the assistant's answers. Games made up by
// a stranger could fill the memory otherwise.
const KEPT_FOR_ADDRESS = (2 << 20) * PLAYERS, KEPT_FOR_ALL = Math.max(128 << 20, 2 * KEPT_FOR_ADDRESS)  // letters, of two bytes
const RECKONED_EVERY = 64 << 10     // bytes that a game has sent

const AWAY = 203  // HTTP's word for an answer by another than the one who was asked

const secret = () => randomBytes(24).toString('base64url')
const refusal = (status, message) => Object.assign(new Error(message), { status })

// A game that is there, or will be again.
class Game {
    constructor(code) {
        this.id = secret()
        this.setCode(code)
        this.resumeToken = secret()
        this.pages = new Set()
        this.waiting = new Map()
        this.files = new KnownFiles()
        this.objects = null     // of the level, as text
        this.asked = new Map()  // jobs of the assistant: their news, and their answer
        this.unreckoned = 0     // bytes that it has sent since its texts were counted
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

    // A page asks the game itself then, as long as that is there.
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

    // A page's request; gives { status, body }.
    async answer(method, path, body) {
        this.lastAsked = Date.now()
        if (method === 'GET' && path === '/api/objects' && this.objects) {
            this.send({ t: 'objectsRequest' })  // for the next time: authors ask while they type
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

    // Of the assistant. Its answers come when the page is not asking.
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
        const request = this.asked.get(message.requestId)  // a page's, or nobody waits for it
        if (message.t === 'aiProgress' && request) {
            request.steps.push({ text: String(message.text).slice(0, 300) })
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
    all = new Map()    // by resume token
    pages = new Map()  // by the secret of a page
    tries = new Map()  // by address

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

    // The first message says whether a game is new or comes back.
    welcome(socket, address) {
        let game = null
        socket.on('error', () => socket.terminate())
        socket.on('close', () => game?.lose(socket))
        // Whatever a message does wrong ends its sender's line, and not the service.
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
            game.lose(former)  // whoever waits for its answers hears at once that they are gone
            former?.terminate()
            Object.assign(game, { socket, address })
            game.send({
                t: known ? 'resumed' : 'paired', ...this.describe(game), sessionId: game.id, resumeToken: game.resumeToken,
                ...(known && { ideAttached: game.attached, lastLogSeq: game.lastLogSeq }),
            })
        }
    }

    // Forgets the files of the game that has had the most kept: first among those at the sender's address, then among all.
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

    // The games don't come back by themselves.
    end(reason, message) {
        for (const game of [...this.all.values()]) {
            game.send({ t: 'ended', reason, message })
            game.socket?.close()
            this.forget(game)
        }
    }

    // Gives a page the secret that it asks with from then on. A code is good for one page: the game shows the next.
    pair(code, address) {
        const tried = this.tries.get(address) ?? 0
        if (tried >= TRIES) throw refusal(429, 'Too many codes were tried. Wait a minute.')
        const game = [...this.all.values()].find(each => each.code === code.toUpperCase())
        if (!game) {
            this.tries.set(address, tried + 1)
            setTimeout(() => this.tries.delete(address), TRIES_EACH).unref()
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
