/** Brings a skill that was put aside, scanned and reviewed to the installed ones. */
import { cp, mkdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { failure } from './failure.ts'
import { readPublished, takeFingerprint } from './files.ts'
import { findSkill, installFolder } from './folders.ts'
import { findAside } from './put-aside.ts'

export async function installAside(folder: string, replaces: boolean) {
  const fingerprint = findAside(folder)?.fingerprint
  if (!fingerprint) throw new Error('Only what was scanned before can be installed.')
  const name = basename(folder)
  const old = replaces ? await findSkill(name) : undefined
  const fill = async (draft: string) => {
    await cp(folder, draft, { recursive: true, preserveTimestamps: true })
    // The fingerprint is compared after copying: systems tidy up their temporary files, and others may write there.
    if ((await takeFingerprint(draft)) !== fingerprint)
      throw failure(
        'CHANGED',
        'The copy has changed since it was reviewed. Close this, and choose the skill again.',
      )
    if (old) await carryOver(old, draft)
  }
  await installFolder(name, fill, { replaces })
  return { name, fingerprint }
}

/** Copies the files that are never published from the old folder into the new one, since they exist nowhere else. */
async function carryOver(from: string, to: string): Promise<void> {
  const { leftOut } = await readPublished(from)
  for (const path of leftOut) {
    await mkdir(dirname(join(to, path)), { recursive: true })
    await cp(join(from, path), join(to, path), {
      force: false,
      preserveTimestamps: true,
      verbatimSymlinks: true,
    })
  }
}
