// Lines on which messages come unasked. What has come of one that isn't whole yet lies in memory, and some never end. So each address has room
// for so much at a time, and whoever sends more loses the line. Small ones take long if there are many, so addresses take turns with them.
const turns = require('./address_turns');

const MOST_OF_ADDRESS = 72 << 20  // bytes: two of the longest answers to the script editor's page, or one to the testers' service

class Arriving {
    #bytes = new Map()  // by address

    // `line` reads messages from `socket`.
    watch(line, socket, address) {
        let read = socket.bytesRead, own = 0
        const count = bytes => {
            const all = (this.#bytes.get(address) ?? 0) + bytes - own
            own = bytes
            if (all > 0) this.#bytes.set(address, all)
            else this.#bytes.delete(address)
            if (all > MOST_OF_ADDRESS) line.terminate()
        }
        const hear = () => {
            count(socket.bytesRead - read)
            line.pause()
            turns.take(address, () => line.resume())
        }
        socket.on('data', hear)
        line.on('message', () => {
            read = socket.bytesRead
            count(0)
        })
        line.on('close', () => {
            socket.off('data', hear)
            count(0)
        })
    }
}

module.exports = { Arriving }
