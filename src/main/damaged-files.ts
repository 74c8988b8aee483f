/** Damaged files are kept, since their user may still mend them or have a backup of half of them. */
import { join, parse } from 'node:path'
import type { DamagedFile } from '#shared/services/damaged-files.ts'
import type { Host } from './host.ts'

let tellPage: ((file: DamagedFile) => void) | undefined

/** Has to run before the services that read files are registered, so that the page hears of all damage. */
export function registerDamagedFiles({ channel }: Host): void {
  tellPage = (file) => channel.emit('DamagedFiles.setAside', file)
}

export function reportDamage(file: DamagedFile): void {
  console.error(`[Main] A damaged file with ${file.content} was found; it is kept as ${file.keptAs}`)
  tellPage?.(file)
}

/** A name beside the old one, such as `settings.damaged-2026-01-31T08-15-30.123Z.json`. */
export function nameAside(path: string): string {
  const { dir, name, ext } = parse(path)
  return join(dir, `${name}.damaged-${new Date().toISOString().replaceAll(':', '-')}${ext}`)
}
