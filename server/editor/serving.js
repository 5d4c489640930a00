// The process that main.js keeps running.
import { serve } from './service.js'

const [port = '7470', host] = process.argv.slice(2)
const { address, games } = await serve(Number(port), host)
console.log(`The script editor is at ${address}`)
console.log(`Games connect to ${address.replace('http', 'ws')}/ws/game`)
process.send('ready')

// After SIGTERM the next one may start at once, and the games find it.
process.on('message', signal => {
    if (signal === 'SIGINT') games.end('closed', 'Whoever ran the script editor has closed it.')
    setTimeout(() => process.exit(), signal === 'SIGINT' ? 200 : 0)
})
for (const signal of ['SIGTERM', 'SIGINT']) process.on(signal, () => {})  // a terminal sends them to both
process.on('disconnect', () => process.exit())
