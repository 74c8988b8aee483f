/*
 * Imports the modules under `lib` and `stores`, then starts loading, and looks at the page's
 * socket after each step.
 */
import { glob } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { openPage, pageSocket } from '#tests/support/page-modules.ts'

test('importing modules of the page connects to no host; reading what is kept does', async () => {
  openPage('http://127.0.0.1:1/')
  const page = new URL('..', import.meta.url)
  for await (const file of glob('{lib,stores}/**/*.ts', { cwd: page, exclude: ['**/*.test.ts'] })) {
    await import(new URL(file, page).href)
  }
  expect(pageSocket).toBeUndefined()

  const { loadStores } = await import('./load-stores.ts')
  // Not awaited: the socket must exist as soon as the call returns.
  void loadStores()
  expect(pageSocket).toBeDefined()
})
