// The texts of a game's scripts, as the game last sent them. While its connection is broken, pages read and save them here.
// When the game is back, it gets what was saved, unless it has changed the same file meanwhile. In that case, the page asks
// its author which text to keep.
const MOST = 1 << 20, LONGEST_PATH = 300  // characters for one game

// Extracts the file from a page's request: { method, path, text }. Null or undefined if the request isn't about a file.
export function fileIn(method, target, body) {
    const [route, query] = target.split('?')
    if (route !== '/api/file') return null
    const path = method === 'PUT' ? body?.path : new URLSearchParams(query).get('path')
    const isWhole = typeof path === 'string' && (method !== 'PUT' || typeof body.content === 'string')
    return isWhole && ['GET', 'PUT', 'DELETE'].includes(method) ? { method, path, text: body?.content ?? null } : null
}

export class KnownFiles {
    #texts = new Map()  // by path
    // By path: { text, before }, what pages have saved while the game was away. Without a text, the file is to be removed.
    #left = new Map()
    #letters = 0

    get letters() {  // counts each path as if it had the greatest length
        return this.#letters + LONGEST_PATH * (this.#texts.size + this.#left.size)
    }

    // Frees memory. Pages can then read the files only while the game is connected.
    forget() {
        this.#texts.clear()
        this.#left.clear()
        this.#letters = 0
    }

    #know(path, text) {
        this.#letters -= this.#texts.get(path)?.length ?? 0
        this.#texts.delete(path)
        if (typeof text !== 'string' || !this.#hasRoom(path, text)) return
        this.#letters += text.length
        this.#texts.set(path, text)
    }

    #hasRoom(path, text) {
        return path.length <= LONGEST_PATH && this.#texts.size + this.#left.size < 2000 && this.#letters + text.length <= MOST
    }

    #takeLeft(path) {
        const left = this.#left.get(path)
        this.#letters -= left?.text?.length ?? 0
        this.#left.delete(path)
        return left
    }

    // Handles the game's messages about its files. Returns the messages that the game must get now that it is back.
    take({ t, path, content, files, replace }) {
        if (t === 'fileChanged' || t === 'fileDeleted') this.#know(String(path), t === 'fileChanged' ? content : null)
        if (t !== 'hello' && t !== 'sync') return []
        if (replace) this.#texts.forEach((text, known) => this.#know(known, null))
        for (const [name, text] of Object.entries(files ?? {})) this.#know(name, text)
        return [...this.#left.keys()].flatMap(each => {
            const { text, before } = this.#takeLeft(each)
            if (this.#texts.get(each) !== before) return []
            this.#know(each, text)
            return text === null ? { t: 'fileDeleted', path: each } : { t: 'fileChanged', path: each, content: text }
        })
    }

    // Saves a file for the game while it is away. False: that isn't possible.
    leave({ path, text }) {
        this.#takeLeft(path)
        if (!this.#texts.has(path) || !this.#hasRoom(path, text ?? '')) return false
        this.#letters += text?.length ?? 0
        this.#left.set(path, { text, before: this.#texts.get(path) })
        return true
    }

    read = path => this.#texts.get(path)

    // Called before and after the game itself has written a file.
    begin = ({ path }) => this.#takeLeft(path)
    done = ({ path, text }) => this.#know(path, text)
}
