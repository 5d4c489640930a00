// The service's process, which main.js keeps running.
import keeping from '../keep.js'
import { serve } from './service.js'

const [port, host] = process.argv.slice(2)
const { address, server, games } = await serve(Number(port), host)
console.log(`The script editor is at ${address}`)
console.log(`Games connect to ${address.replace('http', 'ws')}/ws/game`)
// After SIGINT the games are told that it ends. After SIGTERM they connect to the next process.
keeping.isReady(server.address().port, signal => {
    if (signal === 'SIGINT') games.end('closed', 'Whoever ran the script editor has closed it.')
    setTimeout(() => process.exit(), signal === 'SIGINT' ? 200 : 0)
})
