import { registerHooks } from 'node:module'

const OWN = new URL('../../../src/main/ssh/ssh.ts', import.meta.url).href
const STAND_IN = new URL('./ssh.ts', import.meta.url).href

registerHooks({
  resolve(name, context, resolve) {
    const found = resolve(name, context)
    return found.url === OWN ? { ...found, url: STAND_IN } : found
  },
})
