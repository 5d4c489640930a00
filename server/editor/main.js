//     node main.js [PORT [HOST]]
// Keeps the service running: it is a process of its own, and starts again whenever it ends by itself.
import { fork } from 'node:child_process'

const PAUSE = 1000  // ms
let service, wasReady = false, isEnding = false

function start() {
    service = fork(new URL('serving.js', import.meta.url), process.argv.slice(2))
    service.on('message', () => { wasReady = true })
    service.on('exit', code => {
        if (isEnding || !wasReady) process.exit(isEnding ? 0 : code ?? 1)  // one that was never ready has said why
        console.error('The script editor has ended, and starts again')
        setTimeout(start, PAUSE)
    })
}
start()

for (const signal of ['SIGTERM', 'SIGINT']) process.on(signal, () => {
    isEnding = true
    if (service.exitCode !== null || service.signalCode !== null) process.exit()
    service.send(signal)
})
