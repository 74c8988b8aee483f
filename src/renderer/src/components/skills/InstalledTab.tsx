import { WandSparkles } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { SkillInfo, SkillSyncStatus } from '#shared/services/skills.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { useSkillsStore } from '../../stores/skills-store.ts'
import { walkRows } from '../settings/page/walk-rows.ts'
import { EmptyState, ErrorState } from '../ui/EmptyState.tsx'
import { HIDDEN_SKILLS } from './hidden-skills.ts'
import { SkillDetail } from './SkillDetail.tsx'
import { SyncMark } from './SyncMark.tsx'
import { chooseSkill } from './skill-actions.ts'
import { useDescription } from './use-description.ts'

export function InstalledTab({ search }: { search: string }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  return (
    <section className="skills-installed" aria-label={t('installed')}>
      <aside>
        <InstalledList search={search} />
      </aside>
      <Selected />
    </section>
  )
}

/** The skill that is open. A component of its own, so that typing in it does not redraw the list. */
function Selected() {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const selected = useSkillsStore((state) => state.selected)
  if (selected) return <SkillDetail key={selected.name} skill={selected} />
  return (
    <EmptyState
      className="flex-1"
      icon={<WandSparkles aria-hidden />}
      title={t('selectSkill')}
      description={t('selectSkillDesc')}
    />
  )
}

function InstalledList({ search }: { search: string }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const skills = useSkillsStore((state) => state.skills)
  const isLoaded = useSkillsStore((state) => state.isLoaded)
  const error = useSkillsStore((state) => state.error)
  const syncStates = useSkillsStore((state) => state.syncStates)
  const selected = useSkillsStore((state) => state.selected?.name)
  const isDeveloper = useSettingsStore((state) => state.devMode)
  const describe = useDescription()
  const list = useRef<HTMLDivElement>(null)
  const isChoosing = selected === undefined
  // The skill that was shown was deleted, and the focus went with it.
  useEffect(() => {
    if (!isChoosing || document.activeElement !== document.body) return
    list.current?.querySelector<HTMLElement>('.skill-row[tabindex="0"]')?.focus()
  }, [isChoosing])
  if (!isLoaded) return null
  if (error !== undefined)
    return (
      <ErrorState
        title={t('notListed')}
        description={error}
        onRetry={() => void useSkillsStore.getState().loadSkills()}
      />
    )
  if (!skills.length)
    return (
      <EmptyState icon={<WandSparkles aria-hidden />} title={t('noSkills')} description={t('noSkillsDesc')} />
    )
  const sought = search.trim().toLowerCase()
  const matches = (skill: SkillInfo) =>
    [skill.name, describe(skill.description)].some((text) => text.toLowerCase().includes(sought))
  const shown = skills.filter((skill) => (isDeveloper || !isHidden(skill)) && matches(skill))
  if (!shown.length) return <EmptyState icon={<WandSparkles aria-hidden />} title={t('noResults')} />
  const reachable = shown.find(({ name }) => name === selected) ?? shown[0]
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it
    <div ref={list} onKeyDown={walkRows}>
      {shown.map((skill) => (
        <button
          key={skill.name}
          type="button"
          className="ui-row-main skill-row"
          ref={skill.name === selected ? bringIntoSight : undefined}
          aria-current={skill.name === selected || undefined}
          tabIndex={skill === reachable ? 0 : -1}
          onClick={() => void chooseSkill(skill.name)}
        >
          <b className="truncate">{skill.name}</b>
          <small>{describe(skill.description)}</small>
          <SyncMark state={stateOf(skill, syncStates[skill.name])} inWords />
        </button>
      ))}
    </div>
  )
}

/** The row of a skill that was just installed can be far below. */
const bringIntoSight = (row: HTMLElement | null) => row?.scrollIntoView({ block: 'nearest' })

/** Hides only skills that the application has put there: one that the user installed is theirs to see and to delete. */
const isHidden = ({ name, isBuiltIn }: SkillInfo) => isBuiltIn && HIDDEN_SKILLS.has(name)

/**
 * How a skill differs from the shared one. Nobody expects the application's own skills to be published, so nothing is said
 * of that.
 */
const stateOf = ({ isBuiltIn }: SkillInfo, state: SkillSyncStatus | undefined) =>
  isBuiltIn && state === 'unpublished' ? undefined : state
