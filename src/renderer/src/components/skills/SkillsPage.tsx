import { ArrowLeft, Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { sleep } from '../../base/pause.ts'
import type { MarketName } from '../../stores/skills/market-list.ts'
import { type SkillsTab, useSkillsStore } from '../../stores/skills-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { SegmentedControl } from '../ui/RadioGroup.tsx'
import { SearchInput } from '../ui/SearchInput.tsx'
import { InstalledTab } from './InstalledTab.tsx'
import { MarketProviderConfig } from './MarketProviderConfig.tsx'
import { MarketTab } from './MarketTab.tsx'
import { SkillInstallDialog } from './SkillInstallDialog.tsx'
import './skills.css'
import { addFromFolder, chooseTab } from './skill-actions.ts'

const TABS: SkillsTab[] = ['shared', 'installed', 'market']

/** The user's own skills, and those of others. */
export function SkillsPage() {
  const { t } = useTranslation(['layout', 'common'])
  const tab = useSkillsStore((state) => state.activeTab)
  /** The words that filter the installed skills. They are forgotten when the page closes. */
  const [search, setSearch] = useState('')
  useEffect(() => void open(), [])
  return (
    <main className="ui-page skills-page">
      <header>
        <IconButton
          label={t('layout:skillsPage.back')}
          tooltipSide="right"
          icon={<ArrowLeft />}
          onClick={useUIStore.getState().closeSkillsPage}
        />
        <SegmentedControl
          aria-label={t('layout:skillsPage.title')}
          value={tab}
          onValueChange={(tab) => void chooseTab(tab)}
          options={TABS.map((value) => ({ value, label: t(`layout:skillsPage.${value}`) }))}
        />
        {tab === 'installed' && (
          <SearchInput
            label={t('layout:skillsPage.searchPlaceholder')}
            value={search}
            onValueChange={setSearch}
          />
        )}
        {tab && tab !== 'installed' && <MarketSearch key={tab} market={tab} />}
        {tab === 'market' && <MarketProviderConfig />}
        {tab === 'installed' && (
          <Button icon={<Plus aria-hidden />} onClick={() => void addFromFolder()}>
            {t('layout:skillsPage.addSkill')}
          </Button>
        )}
      </header>
      {tab === 'installed' && <InstalledTab search={search} />}
      {tab && tab !== 'installed' && <MarketTab key={tab} market={tab} />}
      <SkillInstallDialog />
    </main>
  )
}

/** Loads all lists of skills. Each shows as soon as it is there, without waiting for another one's server. */
async function open(): Promise<void> {
  const { loadSkills, loadMarket, checkAllSyncStatus, setActiveTab } = useSkillsStore.getState()
  const isListed = loadMarket('shared', { query: '' })
  const areOwnListed = loadSkills()
  void checkAllSyncStatus()
  void loadMarket('market', { query: '' })
  if (useSkillsStore.getState().activeTab) return
  // The first tab depends on whether there is a server for shared skills. If there is none, that is known at once, so the
  // page waits only briefly for a server that is silent.
  const pause = areOwnListed.then(() => sleep(300))
  await Promise.race([isListed, pause])
  const { activeTab, lists } = useSkillsStore.getState()
  if (!activeTab) setActiveTab(lists.shared.isUnset ? 'installed' : 'shared')
}

const PAUSE_MS = 300

/** The search field of a market. It asks once the user pauses, and never for half a word that is still being composed. */
function MarketSearch({ market }: { market: MarketName }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const asked = useSkillsStore(({ lists }) => lists[market].query)
  const [query, setQuery] = useState(asked)
  const [lastAsked, setLastAsked] = useState(asked)
  // The list was loaded with other words than those in the field, so the field takes them over.
  if (asked !== lastAsked) {
    setLastAsked(asked)
    setQuery(asked)
  }
  const [isComposing, setComposing] = useState(false)
  useEffect(() => {
    if (isComposing || query === useSkillsStore.getState().lists[market].query) return
    const timer = setTimeout(() => void useSkillsStore.getState().loadMarket(market, { query }), PAUSE_MS)
    return () => clearTimeout(timer)
  }, [query, isComposing, market])
  return (
    <SearchInput
      label={t('searchPlaceholder')}
      value={query}
      onValueChange={setQuery}
      onCompositionStart={() => setComposing(true)}
      onCompositionEnd={() => setComposing(false)}
    />
  )
}
