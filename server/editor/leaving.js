// Limits what waits to be sent. It stays in memory until the client has read it, and some clients never do. So it counts for
// the client's address, together with the requests that still wait for an answer. A connection beyond the limit is closed.
const MOST_OF_ADDRESS = 72 << 20  // bytes: two of the longest answers
const PATIENCE = 30_000           // ms without any progress, after which a page's connection is closed

export class Leaving {
    #bytes = new Map()  // bytes in memory, by address

    #hasRoom(address, more) {
        const all = (this.#bytes.get(address) ?? 0) + more
        if (all > 0) this.#bytes.set(address, all)
        else this.#bytes.delete(address)
        return all <= MOST_OF_ADDRESS
    }

    watchLine(line, address) {
        const { send } = line
        line.send = text => {
            const bytes = Buffer.byteLength(text)
            if (!this.#hasRoom(address, bytes)) line.terminate()
            send.call(line, text, () => this.#hasRoom(address, -bytes))
        }
    }

    // Returns a function that takes the number of bytes whenever a part of the request has come. What it only announces doesn't count.
    watchAnswer(response, address) {
        const { end, req: { socket } } = response
        let own = 0
        const count = bytes => {
            own += bytes
            if (!this.#hasRoom(address, bytes)) socket.destroy()
        }
        response.on('close', () => this.#hasRoom(address, -own))
        response.end = body => {
            if (!response.closed) count(Buffer.byteLength(body))
            socket.setTimeout(PATIENCE)
            return end.call(response, body)
        }
        return count
    }
}
