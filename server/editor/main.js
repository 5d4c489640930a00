//     node main.js [PORT [HOST]]
import { serve } from './service.js'

const [port = '7470', host] = process.argv.slice(2)
const { address, games } = await serve(Number(port), host)
console.log(`The script editor is at ${address}`)
console.log(`Games connect to ${address.replace('http', 'ws')}/ws/game`)
process.on('SIGTERM', () => process.exit(0))  // the next one may start at once, and the games find it
process.on('SIGINT', () => {
    games.end('closed', 'Whoever ran the script editor has closed it.')
    setTimeout(() => process.exit(0), 200)
})
