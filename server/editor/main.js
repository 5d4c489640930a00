// Starts the script editor's service: node main.js [PORT [HOST]]
import { fileURLToPath } from 'node:url'
import keeping from '../keep.js'

const [given = '7470', ...host] = process.argv.slice(2)
keeping.keep('The script editor', fileURLToPath(new URL('serving.js', import.meta.url)), (port = given) => [port, ...host])
