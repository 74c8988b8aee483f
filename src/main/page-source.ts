import { fileURLToPath } from 'node:url'
import type { PageSource } from './channel/page.ts'

/** The built page, or while developing the server that rebuilds it at every change. */
export function pageSource(): PageSource {
  const devServer = process.env.ZENTHARI_DEV_SERVER
  return devServer
    ? { devServer }
    : { directory: fileURLToPath(new URL('../../build/page', import.meta.url)) }
}
