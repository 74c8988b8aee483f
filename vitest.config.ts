import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

// Some tests look at the permissions of files that they have made; each system has its own idea of these.
process.umask(0o022)

export default defineConfig({
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'tests/**/*.test.ts'],
    // Most files start a host and a browser, with a dozen processes between them.
    maxWorkers: '40%',
    // Long enough for a machine that does much else: only what has failed ever waits so long.
    testTimeout: 180_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
    // Many tests make something fail; what the application logs of it matters only when they fail themselves.
    silent: 'passed-only',
    env: {
      // Many tests start the real host; compiled once, it is there in half the time.
      NODE_COMPILE_CACHE: fileURLToPath(new URL('node_modules/.cache/node', import.meta.url)),
      // Else programs answer in the language of whoever runs the tests, or complain that it is not installed.
      LC_ALL: 'C.UTF-8',
      LANGUAGE: '',
    },
  },
})
