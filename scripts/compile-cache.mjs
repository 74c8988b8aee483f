/** Loaded ahead of the application, so that its modules are compiled once and not at every start. */
import { existsSync } from 'node:fs'
import nodeModule from 'node:module'
import { fileURLToPath } from 'node:url'

const packages = fileURLToPath(new URL('../node_modules/', import.meta.url))
if (!existsSync(`${packages}.installed`)) {
  console.error(
    'Zenthari has not been set up, since npm is told to ignore scripts. Type: npm start --ignore-scripts=false',
  )
  process.exit(1)
}
nodeModule.enableCompileCache(`${packages}.cache/node`)
