/** Notices skills that come, go or change, whoever does it: agents and editors write them, too. */
import { type FSWatcher, watch } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { listSkillNames, skillsFolder } from './folders.ts'

/** An installation makes many changes, which are reported once, this long after the last. */
const QUIET_MS = 200

export async function watchSkills(report: () => void): Promise<() => void> {
  const watchers = new Map<string, FSWatcher>()
  let timer: NodeJS.Timeout | undefined

  const watchFolder = (folder: string) => {
    if (watchers.has(folder)) return
    const watcher = watch(folder, () => {
      clearTimeout(timer)
      timer = setTimeout(follow, QUIET_MS)
    })
    watchers.set(folder, watcher)
    // A watch fails when its folder is deleted. The watch of the folder above reports that as well.
    watcher.on('error', () => drop(folder))
  }
  const drop = (folder: string) => {
    watchers.get(folder)?.close()
    watchers.delete(folder)
  }

  const watchAll = async () => {
    const folders = (await listSkillNames()).map((name) => join(skillsFolder(), name))
    for (const folder of watchers.keys())
      if (folder !== skillsFolder() && !folders.includes(folder)) drop(folder)
    for (const folder of [skillsFolder(), ...folders]) {
      try {
        watchFolder(folder)
      } catch (error) {
        console.warn('[Skills] A folder is not watched:', String(error))
      }
    }
  }
  const follow = async () => {
    await watchAll().catch((error) => console.warn('[Skills] The skills could not be listed:', String(error)))
    report()
  }

  await mkdir(skillsFolder(), { recursive: true })
  await watchAll()
  return () => {
    clearTimeout(timer)
    for (const folder of watchers.keys()) drop(folder)
  }
}
