// The editor service: shows the page to browsers, and passes their requests to the game that each is paired with.
import { readFile } from 'node:fs/promises'
import { isIP } from 'node:net'
import { WebSocketServer } from 'ws'
import { Games } from './games.js'
import { Leaving } from './leaving.js'
import { Arriving } from '../arriving.js'
import oneByOne from '../one_by_one.js'
import { Pieces } from '../pieces.js'
import proxy from '../proxy.js'

const page = new URL('../../content/VyrIdeWeb/', import.meta.url)
const TYPES = { '/': 'text/html', '/index.html': 'text/html', '/main.js': 'text/javascript', '/style.css': 'text/css' }
const MOST_BODY = 4 << 20, LONGEST_CODE = 1000, MOST_MESSAGE = 36 << 20
const HEADERS = {
    'Content-Security-Policy': "default-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data:; frame-ancestors 'none'; base-uri 'none'",
    'X-Content-Type-Options': 'nosniff',
    'Referrer-Policy': 'no-referrer',
    'Cache-Control': 'no-store',
}

const answer = (response, status, type, body) => response.writeHead(status, { ...HEADERS, 'Content-Type': `${type}; charset=utf-8` }).end(body)
const answerJson = (response, status, body) => answer(response, status, 'application/json', JSON.stringify(body))

// `came` hears how long each part is.
async function bodyOf(request, came, most = MOST_BODY) {
    const whole = new Pieces()
    for await (const part of request) {
        whole.add(part)
        if (whole.length > most) throw Object.assign(new Error('That is too large.'), { status: 413 })
        came(part.length)
    }
    return whole.length ? JSON.parse(whole.take()) : null
}

const urlOf = text => URL.canParse(text) ? new URL(text) : null

// Whether a request comes from the service's own page. Pages of other sites have another origin, or use a host name of their
// own for this machine.
function isOwn({ headers }, host) {
    const here = urlOf(`http://${headers.host}`)
    if (!here || !(isIP(here.hostname.replace(/[[\]]/g, '')) || ['localhost', host?.toLowerCase()].includes(here.hostname))) return false
    return headers.origin === undefined || urlOf(headers.origin)?.host === here.host
}

// Port 0 takes a free one. `host` is the address by which other machines reach this one; without it, only this machine is
// served.
export async function serve(port, host) {
    const games = new Games(), leaving = new Leaving()
    const server = oneByOne.createServer({}, async (request, response) => {
        const came = leaving.watchAnswer(response, proxy.senderOf(request))
        try {
            if (!isOwn(request, host)) return answerJson(response, 403, { error: `The script editor is at ${games.address}` })
            const [path] = request.url.split('?')
            if (request.method === 'GET' && TYPES[path])
                return answer(response, 200, TYPES[path], await readFile(new URL(path === '/' ? 'index.html' : path.slice(1), page)))
            if (request.method === 'POST' && path === '/pair') {
                const session = games.pair(String((await bodyOf(request, came, LONGEST_CODE))?.code ?? ''), proxy.senderOf(request))
                return answerJson(response, 200, { session })
            }
            if (!path.startsWith('/api/')) return answerJson(response, 404, { error: 'There is nothing here.' })
            const game = games.of(request.headers['x-session'])
            if (request.method === 'GET' && path === '/api/ai')
                return answerJson(response, 200, game.newsOf(new URLSearchParams(request.url.slice(path.length)).get('requestId')))
            const { status, body } = await game.answer(request.method, request.url, await bodyOf(request, came))
            answerJson(response, status, body)
        } catch (error) {
            answerJson(response, error.status ?? (error instanceof SyntaxError ? 400 : 500), { error: error.message })
        }
    })

    const sockets = new WebSocketServer({
        server,
        path: '/ws/game',
        maxPayload: MOST_MESSAGE,
        verifyClient: ({ req }) => !req.headers.origin,  // games send no origin. Pages of other sites do, and are refused
    })

    const arriving = new Arriving()
    sockets.on('connection', (socket, request) => {
        const sender = proxy.senderOf(request)
        arriving.watch(socket, request.socket, sender)
        leaving.watchLine(socket, sender)
        games.welcome(socket, sender)
    })
    await new Promise((resolve, reject) => server.on('error', reject).listen(port, host ? '0.0.0.0' : '127.0.0.1', resolve))
    games.address = `http://${host ?? 'localhost'}:${server.address().port}`
    return { games, server, address: games.address }
}
