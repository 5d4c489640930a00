// A game and a page make random changes to the same files, while the connection between them breaks and comes back.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { KnownFiles } from '../../../server/editor/known_files.js'

const MOST = 1 << 20

// A random generator that returns the same numbers for the same seed.
const chances = seed => () => (seed = Math.imul(seed ^ seed >>> 15, 0x2c1b3c6d) + 0x9e3779b9 | 0) >>> 0
const PATHS = ['a.cs', 'b.cs', 'c/hud.uxml', 'd.uss']

test('nothing that a page leaves replaces what the game has changed, and all else arrives', () => {
    for (let seed = 1; seed <= 200; seed++) {
        const next = chances(seed), pick = list => list[next() % list.length], text = () => pick([null, '', 'x'.repeat(next() % (MOST / 3)), `text ${next()}`])
        const known = new KnownFiles(), game = new Map(PATHS.map(path => [path, path]))
        const put = (path, content) => content === null ? game.delete(path) : game.set(path, content)
        known.take({ t: 'hello', files: Object.fromEntries(game) })
        let away = false, left = new Map(), before = new Map()
        for (let step = 0; step < 60; step++) {
            const path = pick(PATHS), now = text()
            if (next() % 5 === 0) {
                away = !away
                if (away) {
                    before = new Map(game), left = new Map()
                    continue
                }
                const changedThere = new Set(PATHS.filter(file => game.get(file) !== before.get(file)))
                for (const { t, path: file, content } of known.take({ t: 'sync', replace: true, files: Object.fromEntries(game) })) {
                    assert.ok(!changedThere.has(file), `seed ${seed}: ${file} was replaced`)
                    put(file, t === 'fileDeleted' ? null : content)
                }
                for (const [file, wanted] of left) if (!changedThere.has(file)) assert.equal(game.get(file) ?? null, wanted, `seed ${seed}: ${file} never came`)
            } else if (next() % 3 === 0) {
                if ((game.get(path) ?? null) === now) continue
                put(path, now)
                if (!away) known.take({ t: now === null ? 'fileDeleted' : 'fileChanged', path, content: now })
            } else if (away) {
                if (known.leave({ path, text: now })) left.set(path, now)
                else left.delete(path)
            } else {
                known.begin({ path })
                put(path, now)
                known.done({ path, text: now })
            }
        }
        // If it has counted correctly, there is room for a file of the largest size again.
        known.take({ t: 'sync', replace: true, files: {} })
        known.take({ t: 'fileChanged', path: 'large', content: 'x'.repeat(MOST) })
        assert.ok(known.read('large'), `seed ${seed}`)
    }
})
