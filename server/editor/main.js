// The editor service: shows the page to browsers, and passes their requests to the game that each is paired with.
//     node main.js [PORT [HOST]]
import { createServer } from 'node:http'
import { readFile } from 'node:fs/promises'
import { WebSocketServer } from 'ws'
import { Games } from './games.js'

const [port = '7470', host] = process.argv.slice(2)
const page = new URL('../../content/VyrIdeWeb/', import.meta.url)
const TYPES = { '/': 'text/html', '/index.html': 'text/html', '/main.js': 'text/javascript', '/style.css': 'text/css' }
const MOST_BODY = 4 << 20, MOST_MESSAGE = 36 << 20
const HEADERS = {
    'Content-Security-Policy': "default-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data:; frame-ancestors 'none'; base-uri 'none'",
    'X-Content-Type-Options': 'nosniff',
    'Referrer-Policy': 'no-referrer',
    'Cache-Control': 'no-store',
}

const games = new Games()

const answer = (response, status, type, body) => response.writeHead(status, { ...HEADERS, 'Content-Type': `${type}; charset=utf-8` }).end(body)
const answerJson = (response, status, body) => answer(response, status, 'application/json', JSON.stringify(body))

async function bodyOf(request) {
    const parts = []
    let size = 0
    for await (const part of request) {
        if ((size += part.length) > MOST_BODY) throw Object.assign(new Error('That is too large.'), { status: 413 })
        parts.push(part)
    }
    return size ? JSON.parse(Buffer.concat(parts)) : null
}

const server = createServer(async (request, response) => {
    try {
        const [path] = request.url.split('?')
        if (request.method === 'GET' && TYPES[path])
            return answer(response, 200, TYPES[path], await readFile(new URL(path === '/' ? 'index.html' : path.slice(1), page)))
        if (request.method === 'POST' && path === '/pair') {
            const session = games.pair(String((await bodyOf(request))?.code ?? ''), request.socket.remoteAddress)
            return answerJson(response, 200, { session })
        }
        if (!path.startsWith('/api/')) return answerJson(response, 404, { error: 'There is nothing here.' })
        const game = games.of(request.headers['x-session'])
        const { status, body } = await game.ask(request.method, request.url, await bodyOf(request))
        answerJson(response, status, body)
    } catch (error) {
        answerJson(response, error.status ?? (error instanceof SyntaxError ? 400 : 500), { error: error.message })
    }
})

const sockets = new WebSocketServer({
    server,
    path: '/ws/game',
    maxPayload: MOST_MESSAGE,
    verifyClient: ({ req }) => !req.headers.origin,  // a game has none; a page of somebody else's has
})

server.listen(Number(port), host ? '0.0.0.0' : '127.0.0.1', () => {
    const address = `http://${host ?? 'localhost'}:${server.address().port}`
    games.address = address
    console.log(`The script editor is at ${address}`)
    console.log(`Games connect to ${address.replace('http', 'ws')}/ws/game`)
})
sockets.on('connection', socket => games.welcome(socket))
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit(0))
