// Limits what arrives on connections where the other side sends without being asked. An incomplete message stays in memory,
// and some are never completed. So each address has a limit, and a connection beyond it is closed. Many small messages take
// long to read, so addresses take turns.
const turns = require('./address_turns');

const MOST_OF_ADDRESS = 72 << 20  // bytes: two of the longest answers to the script editor's page, or one to the testers' service
const LEAST = 400  // bytes that even a single letter takes until its message is complete

class Arriving {
    #bytes = new Map()  // bytes in memory, by address

    // Watches a connection. `line` reads messages from `socket`.
    watch(line, socket, address) {
        let read = socket.bytesRead, own = 0, short = 0  // the last: parts that are shorter than what they take
        const count = bytes => {
            const all = (this.#bytes.get(address) ?? 0) + bytes - own
            own = bytes
            if (all > 0) this.#bytes.set(address, all)
            else this.#bytes.delete(address)
            if (all > MOST_OF_ADDRESS) line.terminate()
        }
        const hear = part => {
            if (part.length < LEAST) short++
            count(socket.bytesRead - read + short * LEAST)
            line.pause()
            turns.take(address, () => line.resume())
        }
        socket.on('data', hear)
        line.on('message', () => {
            read = socket.bytesRead
            short = 0
            count(0)
        })
        line.on('close', () => {
            socket.off('data', hear)
            count(0)
        })
    }
}

module.exports = { Arriving }
