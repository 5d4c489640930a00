// Tests the editor's service with games and pages that misbehave.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { request } from 'node:http'
import { createRequire } from 'node:module'
import { after, before, test } from 'node:test'
import askTwice from '../two_questions.js'

const folder = new URL('../../../server/editor/', import.meta.url)
let service, game, heard

before(async () => {
    execFileSync(new URL('install', folder).pathname)
    const { serve } = await import(new URL('service.js', folder))
    const { WebSocket } = createRequire(new URL('package.json', folder))('ws')
    service = await serve(0)
    game = new WebSocket(service.address.replace('http', 'ws') + '/ws/game')
    await once(game, 'open')
    heard = async kind => {
        for (;;) {
            const message = JSON.parse((await once(game, 'message'))[0])
            if (message.t === kind) return message
        }
    }
})
after(() => {
    game.terminate()
    service.server.close()
})

const pair = (code, headers = {}) => new Promise((resolve, reject) => {
    const call = request(`${service.address}/pair`, { method: 'POST', headers }, async answer => {
        const parts = []
        for await (const part of answer) parts.push(part)
        resolve({ status: answer.statusCode, ...JSON.parse(Buffer.concat(parts)) })
    })
    call.on('error', reject).end(JSON.stringify({ code }))
})

test('a game that says nonsense ends nothing, and a code pairs one page', async () => {
    game.send('null')
    game.send(JSON.stringify({ t: 'hello', protocol: 1 }))
    const { code } = await heard('paired')
    for (const nonsense of ['null', '7', '{"t":"logs"}', '{"t":"logs","entries":[null,{"seq":{"valueOf":1}}]}']) game.send(nonsense)

    const { port } = service.server.address()
    for (const [headers, status] of [
        [{ Origin: 'http://stranger.example.org' }, 403],
        [{ Origin: 'null' }, 403],
        [{ Host: `stranger.example.org:${port}` }, 403],
        [{ Origin: `http://localhost:${port}` }, 404],
        [{ Host: `127.0.0.1:${port}`, Origin: `http://127.0.0.1:${port}` }, 404],
    ]) assert.equal((await pair('WRONG1', headers)).status, status, JSON.stringify(headers))

    const next = heard('code')
    const { session } = await pair(code)
    assert.equal((await pair(code)).status, 404)
    assert.ok(service.games.of(session))
    assert.equal((await pair((await next).code)).status, 200)
    assert.ok(service.games.of(session))  // the first page stays paired
})

test('a browser that asks again before the answer has come loses the line', async () => {
    assert.ok(await askTwice(service.address) <= 1)
})

test('a message that cannot be answered ends its sender alone', async () => {
    const { WebSocket } = createRequire(new URL('package.json', folder))('ws')
    for (const poison of ['{"t":"aiProgress","requestId":"a","text":{"toString":1}}', '{']) {
        const stranger = new WebSocket(service.address.replace('http', 'ws') + '/ws/game')
        await once(stranger, 'open')
        stranger.send('{"t":"hello","protocol":1}')
        await once(stranger, 'message')
        for (const each of service.games.all.values()) each.requestOf('a')
        stranger.send(poison)
        await once(stranger, 'close')
    }
    assert.equal(game.readyState, 1)
})

test('a game has so many pages, and no endless names for its requests', async () => {
    const [known] = service.games.all.values(), { size } = known.asked
    known.requestOf('x'.repeat(1 << 20))
    assert.equal(known.asked.size, size)
    const first = service.games.pair(known.code, '127.0.0.5')
    for (let i = 0; i < 20; i++) service.games.pair(known.code, '127.0.0.5')
    assert.throws(() => service.games.of(first), { status: 401 })
})

test('messages that never end take no more memory than two long ones', async () => {
    const { WebSocket } = createRequire(new URL('package.json', folder))('ws')
    const strangers = Array.from({ length: 3 }, () => new WebSocket(service.address.replace('http', 'ws') + '/ws/game'))
    // Prepared for all of them first, since any may open while another is awaited.
    const opens = strangers.map(one => once(one, 'open'))
    const ends = strangers.map(one => once(one.on('error', () => {}), 'close'))
    for (const [i, one] of strangers.entries()) {
        await opens[i]
        one.send(Buffer.alloc(30 << 20), { fin: false })
    }
    await Promise.race(ends)
    for (const one of strangers) one.terminate()
    await Promise.all(ends)
    assert.equal((await pair('A'.repeat(2000))).status, 413)
    assert.equal(game.readyState, 1)
})

test('games that never stop talking hold up no page', async t => {
    const { WebSocket } = createRequire(new URL('package.json', folder))('ws'), ping = Buffer.from('{"t":"ping"}')
    const flood = Buffer.concat(Array(100_000).fill(Buffer.concat([Buffer.from([0x81, 0x80 | ping.length, 0, 0, 0, 0]), ping])))
    const began = performance.now()
    const strangers = await Promise.all(Array.from({ length: 12 }, async () => {
        const one = new WebSocket(service.address.replace('http', 'ws') + '/ws/game', { localAddress: '127.0.0.6' })
        await once(one.on('error', () => {}), 'open')
        one.send('{"t":"hello","protocol":1}')
        await once(one, 'message')
        one.pause()
        one._socket.write(flood)
        return one
    }))
    t.after(() => strangers.forEach(one => one.terminate()))
    assert.equal((await pair('WRONG1')).status, 404)
    assert.ok(performance.now() - began < 4000, `${performance.now() - began} ms`)
})

test('whoever has not greeted, or was asked nothing, sends nothing long', async () => {
    const { WebSocket } = createRequire(new URL('package.json', folder))('ws')
    for (const greeting of [null, '{"t":"hello","protocol":1}']) {
        const stranger = new WebSocket(service.address.replace('http', 'ws') + '/ws/game')
        await once(stranger, 'open')
        if (greeting) stranger.send(greeting)
        stranger.send(`{"t":"ping","x":"${'x'.repeat(5 << 20)}"}`)
        await once(stranger, 'close')
    }
})

test('many small files count like large ones, and what is never taken counts for its address', async () => {
    const { WebSocket } = createRequire(new URL('package.json', folder))('ws')
    const strangers = Array.from({ length: 20 }, () => new WebSocket(service.address.replace('http', 'ws') + '/ws/game'))
    const opens = strangers.map(one => once(one.on('error', () => {}), 'open')), greeted = strangers.map(one => once(one, 'message'))
    for (const [i, one] of strangers.entries()) {
        await opens[i]
        one.send('{"t":"hello","protocol":1}')
        await greeted[i]
        for (let file = 0; file < 1000; file++) one.send(JSON.stringify({ t: 'fileChanged', path: String(file), content: 'x'.repeat(900) }))
        const answered = once(one, 'message')
        one.send('{"t":"ping"}')
        await answered
    }
    const letters = [...service.games.all.values()].reduce((sum, each) => sum + each.letters, 0)
    assert.ok(letters < 18 << 20, `${letters} letters`)

    // A page requests long answers, but never reads them.
    const silent = strangers[0], { code } = [...service.games.all.values()].at(-20), { session } = await pair(code)
    silent.pause()
    const ended = []
    for (let i = 0; i < 24; i++) {
        const call = request(`${service.address}/api/ai`, { method: 'POST', headers: { 'X-Session': session } })
        ended.push(new Promise(resolve => call.on('error', resolve).on('response', resolve)))
        call.end(JSON.stringify({ x: 'x'.repeat(3.9 * (1 << 20)) }))
    }
    await Promise.race(ended)
    for (const one of strangers) one.terminate()
    await Promise.all(ended)
    assert.equal(game.readyState, 1)
})

test('a page hears at once that its answer is lost when a game comes back on another line', async () => {
    const { WebSocket } = createRequire(new URL('package.json', folder))('ws')
    const [known] = service.games.all.values()
    const lost = assert.rejects(known.ask('GET', '/api/files', null), { status: 502 })
    const again = new WebSocket(service.address.replace('http', 'ws') + '/ws/game')
    await once(again, 'open')
    again.send(JSON.stringify({ t: 'resume', protocol: 1, resumeToken: known.resumeToken }))
    await lost
    game = again
})

test('while a game is away, pages read its files, and leave there what they save', async t => {
    const { WebSocket } = createRequire(new URL('package.json', folder))('ws')
    const connect = async greeting => {
        const socket = new WebSocket(service.address.replace('http', 'ws') + '/ws/game'), said = []
        t.after(() => socket.terminate())  // else a test that fails never ends
        socket.on('message', data => said.push(JSON.parse(data)))
        const hear = async kind => {
            for (const began = Date.now(); !said.some(each => each.t === kind); await new Promise(resolve => setTimeout(resolve, 5)))
                assert.ok(Date.now() - began < 30_000, `"${kind}" doesn't come`)
            return said.splice(said.findIndex(each => each.t === kind), 1)[0]
        }
        await once(socket, 'open')
        const say = message => socket.send(JSON.stringify(message))
        say({ protocol: 1, ...greeting })
        return { socket, hear, say }
    }
    const first = await connect({ t: 'hello', files: { 'a.cs': 'a', 'b.cs': 'b', 'c.cs': 'c', 'd.cs': 'd' } })
    const { code, expiresAt, resumeToken } = await first.hear('paired'), known = service.games.all.get(resumeToken)
    assert.ok(expiresAt > Date.now())
    const put = (path, content) => known.answer('PUT', '/api/file', { path, content })
    first.say({ t: 'objects', objects: [{ name: 'Gate' }] })
    while (!known.objects) await new Promise(resolve => setTimeout(resolve, 5))
    assert.deepEqual((await known.answer('GET', '/api/objects')).body, { objects: [{ name: 'Gate' }] })
    await first.hear('objectsRequest')

    first.socket.terminate()
    while (known.socket) await new Promise(resolve => setTimeout(resolve, 5))
    known.lostAt -= 5 * 60_000
    service.games.tidy()
    assert.ok(service.games.all.has(resumeToken), 'after five minutes, it can still come back')
    assert.deepEqual(await known.answer('GET', '/api/file?path=a.cs'), { status: 203, body: { path: 'a.cs', content: 'a' } })
    for (const path of ['a.cs', 'b.cs', 'd.cs']) assert.equal((await put(path, 'from the page')).status, 203)
    assert.equal((await known.answer('DELETE', '/api/file?path=c.cs')).status, 203)
    await assert.rejects(put('unknown.cs', ''), { status: 502 })
    await assert.rejects(put('a.cs', 'x'.repeat(2 << 20)), { status: 502 })
    assert.equal((await put('a.cs', 'from the page')).status, 203)

    // The game has changed one of the files that the page has saved, and the page itself has saved another one.
    const back = await connect({ t: 'resume', resumeToken })
    await back.hear('resumed')
    const saved = put('d.cs', 'newer'), { id } = await back.hear('req')
    back.say({ t: 'res', id, status: 200, body: {} })
    await saved
    back.say({ t: 'sync', replace: true, files: { 'a.cs': 'a', 'b.cs': 'changed there', 'c.cs': 'c', 'd.cs': 'newer' } })
    assert.deepEqual(await back.hear('fileChanged'), { t: 'fileChanged', path: 'a.cs', content: 'from the page' })
    assert.deepEqual(await back.hear('fileDeleted'), { t: 'fileDeleted', path: 'c.cs' })

    // A code that is too old pairs nobody.
    known.codeEnds = 0
    assert.notEqual((await back.hear('code')).code, code)
    back.socket.terminate()
})

test('news of the assistant ends with the game, unless its answer is there', async () => {
    const [known] = service.games.all.values()
    for (const id of ['a', 'b']) known.requestOf(id)
    known.take({ t: 'aiProgress', requestId: 'a', text: 'Thinking' })
    known.take({ t: 'aiResult', requestId: 'never asked', ok: true })
    assert.throws(() => known.newsOf('never asked'), { status: 404 })
    assert.equal(known.newsOf('a').steps.length, 1)
    known.take({ t: 'aiResult', requestId: 'b', ok: true })
    game.terminate()
    while (known.socket) await new Promise(resolve => setTimeout(resolve, 10))
    assert.throws(() => known.newsOf('a'), { status: 502 })
    assert.ok(known.newsOf('b').result.ok)
})

test('whoever guesses at codes slowly at first gets no more of them later', t => {
    t.mock.timers.enable({ apis: ['setTimeout'] })
    let heard = 0
    const guess = () => assert.throws(() => service.games.pair('WRONG1', '192.0.2.1'), ({ status }) => (heard += status === 404, true))
    for (let second = 0; second < 120; second += 5) {
        for (let i = 0; i < (second < 60 ? 1 : 20); i++) guess()
        t.mock.timers.tick(5_000)
    }
    assert.ok(heard <= 2 * 16, `${heard}`)
})

test('one address cannot take all places', async () => {
    const { WebSocket } = createRequire(new URL('package.json', folder))('ws')
    const knock = async localAddress => {
        const socket = new WebSocket(service.address.replace('http', 'ws') + '/ws/game', { localAddress })
        await once(socket, 'open')
        socket.send(JSON.stringify({ t: 'hello', protocol: 1 }))
        const { t } = JSON.parse((await once(socket, 'message'))[0])
        return { t, socket }
    }
    const flood = await Promise.all(Array.from({ length: 120 }, () => knock('127.0.0.1')))
    const other = await knock('127.0.0.2')
    assert.ok(flood.filter(each => each.t === 'rejected').length >= 20)
    assert.equal(other.t, 'paired')
    for (const { socket } of [...flood, other]) socket.terminate()
})

test('whoever closes the service tells the games', async () => {
    const { WebSocket } = createRequire(new URL('package.json', folder))('ws')
    const socket = new WebSocket(service.address.replace('http', 'ws') + '/ws/game', { localAddress: '127.0.0.3' })
    await once(socket, 'open')
    socket.send(JSON.stringify({ t: 'hello', protocol: 1 }))
    await once(socket, 'message')
    service.games.end('closed', 'Good night.')
    assert.equal(JSON.parse((await once(socket, 'message'))[0]).t, 'ended')
    await once(socket, 'close')
    assert.equal(service.games.all.size, 0)
})
