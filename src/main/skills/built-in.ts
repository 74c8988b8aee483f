/**
 * The skills that come with the application. Each is copied once, so that one that was deleted stays away; a newer
 * version of it replaces the copy only while nobody has changed that.
 */
import { join } from 'node:path'
import { getDataDir } from '../data-directory.ts'
import type { Host } from '../host.ts'
import { openJsonFile } from '../json-file.ts'
import { listEntries } from '../list-entries.ts'
import { RESOURCES } from '../resources.ts'
import { unlessMissing } from '../unless-missing.ts'
import { copyBuiltInSkill, listBuiltInFiles } from './built-in-files.ts'
import { fingerprintOf, takeFingerprint } from './files.ts'
import { findSkill, installFolder } from './folders.ts'

interface Copy {
  /** Of the files that were copied last. After the user has deleted the copy, of the application's latest ones. */
  fingerprint: string
  /** False once somebody has deleted the copy, or put another skill in its place. */
  isThere: boolean
}

type Copies = Record<string, Copy>

export function openBuiltInSkills(host: Pick<Host, 'whenStopping'>, resources = RESOURCES) {
  const file = openJsonFile<Copies>(host, join(getDataDir(), 'builtin-skills.json'), {
    empty: {},
    parse: (value) =>
      typeof value === 'object' && value && !Array.isArray(value) ? (value as Copies) : undefined,
  })
  const note = (name: string, copy: Copy) => file.change((copies) => ({ ...copies, [name]: copy }))

  const renew = async (name: string, copy: Copy | undefined) => {
    const fingerprint = await fingerprintOf(await listBuiltInFiles(name, resources))
    if (copy?.fingerprint === fingerprint) return
    const installed = await findSkill(name)
    // A skill of the user's own that has this name stays as it is.
    if (!copy && installed && (await takeFingerprint(installed)) !== fingerprint) return
    if (copy && !(copy.isThere && installed)) return note(name, { fingerprint, isThere: false })
    if (copy && installed && (await takeFingerprint(installed)) !== copy.fingerprint) return
    if (copy || !installed) {
      const fill = (draft: string) => copyBuiltInSkill(name, draft, resources)
      await installFolder(name, fill, { replaces: copy !== undefined })
    }
    await note(name, { fingerprint, isThere: true })
  }

  return {
    /** A failure is logged, and costs only the skill that it concerns. */
    async install(): Promise<void> {
      const skills = join(resources, 'skills')
      const entries = (await listEntries(skills).catch(unlessMissing)) ?? []
      const copies = await file.read()
      for (const { name } of entries.filter((entry) => entry.isDirectory())) {
        await renew(name, copies[name]).catch((error) =>
          console.error('[Skills] Failed to initialize builtin skills:', name, error),
        )
      }
    },

    async listNames(): Promise<Set<string>> {
      const copies = Object.entries(await file.read())
      return new Set(copies.filter(([, { isThere }]) => isThere).map(([name]) => name))
    },

    async isUnchanged(name: string): Promise<boolean> {
      const copy = (await file.read())[name]
      const folder = copy?.isThere && (await findSkill(name))
      return folder ? (await takeFingerprint(folder)) === copy.fingerprint : false
    },

    /**
     * Has to be called for each skill that was installed or deleted: another one may have taken the place of the
     * application's, or the application's own may be back.
     */
    async noteChange(name: string, fingerprint?: string): Promise<void> {
      const copy = (await file.read())[name]
      if (copy) await note(name, { ...copy, isThere: copy.fingerprint === fingerprint })
    },
  }
}
