/*
 * Freezes a running application with a signal to see `endInstance` give up at its deadline, then
 * succeed after the process resumes.
 */
import { expect, test } from 'vitest'
import { startApplication } from '#tests/support/application.ts'
import { endInstance } from './single-instance.ts'

test.runIf(process.platform !== 'win32')(
  'whoever asks a Zenthari that hangs waits no longer than he wants to, and ends it once it goes on',
  async () => {
    const app = await startApplication()
    try {
      app.process.kill('SIGSTOP')
      // The stopped process still holds its lock, so `isRunning` stays true past 300 ms.
      expect(await endInstance(app.dataDir, 300)).toBe(false)
      app.process.kill('SIGCONT')
      expect(await endInstance(app.dataDir, 10_000)).toBe(true)
    } finally {
      await app.close()
    }
  },
)
