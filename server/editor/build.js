// Makes the page: one file each for text, code and looks, since the game serves no folders.
import { build } from 'esbuild'
import { mkdir, readFile, writeFile } from 'node:fs/promises'

const here = new URL('.', import.meta.url)
const out = new URL('../../content/VyrIdeWeb/', here)
await mkdir(out, { recursive: true })

const { icons } = JSON.parse(await readFile(new URL('../../content/VyrLucide/lucide.json', here), 'utf8'))
await build({
    entryPoints: [new URL('page/main.js', here).pathname, new URL('page/style.css', here).pathname],
    outdir: out.pathname,
    bundle: true,
    minify: true,
    format: 'esm',
    target: 'es2022',
    legalComments: 'eof',
    define: { ICONS: JSON.stringify(icons) },
    logLevel: 'warning',
})
await writeFile(new URL('index.html', out), await readFile(new URL('page/index.html', here)))
