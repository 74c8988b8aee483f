import { useTranslation } from 'react-i18next'
import type { SkillSyncStatus } from '#shared/services/skills.ts'

const STATES = {
  unpublished: { text: 'unpublished', tone: undefined },
  local_modified: { text: 'localModified', tone: 'danger' },
  remote_updated: { text: 'remoteUpdated', tone: 'warning' },
} as const

/** Whether an installed skill differs from the shared one of its name: a dot, with words where there is room for them. */
export function SyncMark({ state, inWords }: { state: SkillSyncStatus | undefined; inWords?: boolean }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  if (!state || state === 'synced') return null
  const { text, tone } = STATES[state]
  return (
    <span className="skill-sync" data-tone={tone} title={inWords ? undefined : t(text)}>
      <i />
      <span className={inWords ? undefined : 'sr-only'}>{t(text)}</span>
    </span>
  )
}
