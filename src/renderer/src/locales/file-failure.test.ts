/*
 * Checks the whole way from a damaged document on disk, through the application's reader, to the
 * sentence that the user sees.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Failed } from '#shared/answers.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

test('that a document is damaged is said once, in the language of the user', async () => {
  const app = await startApplicationForPage()
  const { unreadableFile } = await import('./file-failure.ts')
  const { texts } = await import('./texts.ts')
  const path = join(app.home, 'letter.docx')
  // The first content starts like a ZIP archive and then ends, the second has no such start, so
  // both kinds of damage are covered.
  for (const content of ['PK\x03\x04 and no more', 'no archive at all']) {
    await writeFile(path, content)
    const answer = await app.invoke('FsService.readDocument', { path, as: 'html' })
    // An exact match: if the host's English words no longer fitted the pattern in
    // `unreadableFile`, they would follow in brackets and fail this.
    expect(unreadableFile(answer as Failed)).toBe(texts.t('preview.reason.unreadable', { ns: 'layout' }))
  }
  await app.close()
})
