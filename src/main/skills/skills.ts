import type { Host } from '../host.ts'

export function registerSkillHandlers({ channel }: Host): void {
  channel.serve('SkillsService', {})
}
