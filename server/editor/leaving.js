// What we send lies in memory until it has been taken, and some never take it. So what waits counts for its address, together with the
// requests that still wait for an answer. Whoever has too much waiting loses the line.
const MOST_OF_ADDRESS = 72 << 20  // bytes: two of the longest answers
const PATIENCE = 30_000           // ms, with a page that takes nothing of its answer

export class Leaving {
    #bytes = new Map()  // by address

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

    // `longest`: bytes of a request that doesn't say how long it is.
    watchAnswer(response, address, longest) {
        const { end, req: { headers, socket } } = response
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
        count(headers['transfer-encoding'] ? longest : Number(headers['content-length'] ?? 0))
    }
}
