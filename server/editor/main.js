//     node main.js [PORT [HOST]]
import { serve } from './service.js'

const [port = '7470', host] = process.argv.slice(2)
const { address } = await serve(Number(port), host)
console.log(`The script editor is at ${address}`)
console.log(`Games connect to ${address.replace('http', 'ws')}/ws/game`)
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit(0))
