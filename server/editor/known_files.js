// A game's scripts as it last told of them. While its line is broken, pages read them here, and leave here what they save. The
// game gets that when it is back, unless the file has changed there meanwhile: then the page asks its author.
const MOST = 1 << 20, LONGEST_PATH = 300  // letters, of one game

// Reads a page's request about a file: { method, path, text }. Undefined: it is about something else.
export function fileIn(method, target, body) {
    const [route, query] = target.split('?')
    if (route !== '/api/file') return null
    const path = method === 'PUT' ? body?.path : new URLSearchParams(query).get('path')
    const isWhole = typeof path === 'string' && (method !== 'PUT' || typeof body.content === 'string')
    return isWhole && ['GET', 'PUT', 'DELETE'].includes(method) ? { method, path, text: body?.content ?? null } : null
}

export class KnownFiles {
    #texts = new Map()  // by path
    #left = new Map()   // by path: { text, before }. Without a text the file shall be removed
    #letters = 0

    get letters() {  // as if each path were of the greatest length
        return this.#letters + LONGEST_PATH * (this.#texts.size + this.#left.size)
    }

    // Pages then find them only while the game is there.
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

    // What the game says of its files. Gives what it must be told now that it is back.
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

    // In place of the game. False: it can't be left here.
    leave({ path, text }) {
        this.#takeLeft(path)
        if (!this.#texts.has(path) || !this.#hasRoom(path, text ?? '')) return false
        this.#letters += text?.length ?? 0
        this.#left.set(path, { text, before: this.#texts.get(path) })
        return true
    }

    read = path => this.#texts.get(path)

    // The game itself is asked to write the file, and then has done so.
    begin = ({ path }) => this.#takeLeft(path)
    done = ({ path, text }) => this.#know(path, text)
}
