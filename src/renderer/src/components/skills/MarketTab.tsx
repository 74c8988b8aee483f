/*
 * Shows one of two lists of skills on offer, the shared one or the public one, and lets the user
 * refresh, extend and install from it. The lists live in the skills store: the components here
 * read them and call loadMarket, and the outcome comes back through the store. For the public
 * list, a notice above the cards can tell why it is limited.
 */
import { KeyRound, Package, RefreshCw, WandSparkles } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { MarketSkill } from '#shared/services/skills.ts'
import { installFromMarket, installShared } from '../../lib/skills/install-skill.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { explainSkillFailure } from '../../stores/skills/explain-skill-failure.ts'
import type { MarketList, MarketName } from '../../stores/skills/market-list.ts'
import { useSkillsStore } from '../../stores/skills-store.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { EmptyState, ErrorState } from '../ui/EmptyState.tsx'
import { Notice } from '../ui/Notice.tsx'
import { openMarketSite } from './market-site.ts'
import { SkillCard } from './SkillCard.tsx'

/** Skills that others offer: in the team's shared space, or in the public directory. */
export function MarketTab({ market }: { market: MarketName }) {
  const { t } = useTranslation(['layout', 'common'])
  // Selects just this market's list, so loading the other one need not redraw this tab.
  const list = useSkillsStore(({ lists }) => lists[market])
  // Taken without subscribing, as only the action is needed here and no state that changes.
  const { loadMarket } = useSkillsStore.getState()
  const isShared = market === 'shared'
  return (
    <section className="skills-offer" aria-label={t(`layout:skillsPage.${market}`)}>
      <div>
        <header>
          <h2>{t(`layout:skillsPage.${market}`)}</h2>
          {list.skills.length > 0 && (
            <span>{t('layout:skillsPage.skillCount', { count: list.skills.length })}</span>
          )}
          <IconButton
            size="sm"
            label={t('common:action.refresh')}
            icon={<RefreshCw />}
            busy={list.isLoading}
            onClick={() => void loadMarket(market)}
          />
        </header>
        <p>{t(isShared ? 'layout:skillsPage.sharedDescription' : 'layout:skillsPage.marketDescription')}</p>
        {!isShared && <WhyOffline list={list} />}
        <Cards market={market} list={list} />
      </div>
    </section>
  )
}

/**
 * Shows at most one notice. A missing key comes before a failure of the directory, since it is
 * something the user can put right here.
 */
function WhyOffline({ list: { offline } }: { list: MarketList }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  // Reduced to a boolean, so that editing a key redraws the notice only when it turns empty or
  // stops being so.
  const hasKey = useSettingsStore((state) => state.skillsMarketApiKey.trim() !== '')
  if (!hasKey) {
    const getKey = (
      <Button size="sm" variant="ghost" onClick={() => void openMarketSite()}>
        {t('getApiKey')}
      </Button>
    )
    return (
      <Notice tone="warning" icon={<KeyRound aria-hidden />} action={getKey}>
        <b>{t('noApiKeyTitle')}</b> {t('noApiKeyDesc')}
      </Notice>
    )
  }
  // An offline list that carries no error needs no explanation.
  if (!offline?.error) return null
  return (
    <Notice tone="warning" icon={<Package aria-hidden />}>
      {t('offlineDesc', { reason: explainSkillFailure(offline) })}
    </Notice>
  )
}

/**
 * Chooses between the cards and the one message that explains why there are none. The install
 * button's action depends on the market, as shared and public skills are installed by different
 * functions.
 */
function Cards({ market, list }: { market: MarketName; list: MarketList }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const installed = useSkillsStore((state) => state.skills)
  const syncStates = useSkillsStore((state) => state.syncStates)
  const { loadMarket } = useSkillsStore.getState()
  const { skills, total, isLoading, error, isUnset, query, offline } = list
  // These states take the whole place only while nothing is listed. Once there are cards, they
  // stay during further loading, and an error appears beside the button for more.
  if (!skills.length) {
    // Comes before the error, so that a retry shows that it is loading even if the last failure is
    // still in the list.
    if (isLoading)
      return (
        <EmptyState icon={<WandSparkles aria-hidden className="skills-loading" />} title={t('loading')} />
      )
    if (isUnset)
      return (
        <EmptyState
          icon={<WandSparkles aria-hidden />}
          title={t('noServer')}
          description={t('noServerDesc')}
        />
      )
    if (error)
      return <ErrorState title={t('notListed')} description={error} onRetry={() => void loadMarket(market)} />
    // A search without results is named first, in both markets; only without a query is the market
    // itself called empty.
    const title = t(query ? 'noResults' : market === 'shared' ? 'sharedEmpty' : 'noSkills')
    return <EmptyState icon={<WandSparkles aria-hidden />} title={title} />
  }
  // The offline list holds the skills of the application itself. Online, one with the same name is another skill.
  const isInstalled = (skill: MarketSkill) =>
    installed.some(({ name, isBuiltIn }) => name === skill.name && (offline || !isBuiltIn))
  // A sync state is passed on only for installed skills of the shared market. The button for more
  // stays as long as the total is larger: with 20 of 50 loaded it is there, with 50 of 50 it is
  // gone.
  return (
    <>
      <ul className="skill-cards">
        {skills.map((skill) => (
          <SkillCard
            key={skill.id}
            skill={skill}
            isInstalled={isInstalled(skill)}
            syncState={market === 'shared' && isInstalled(skill) ? syncStates[skill.name] : undefined}
            onInstall={() => void (market === 'shared' ? installShared(skill) : installFromMarket(skill))}
          />
        ))}
      </ul>
      {skills.length < total && (
        <div className="skills-more">
          {error && <p role="alert">{t('noMore', { error })}</p>}
          <Button busy={isLoading} onClick={() => void loadMarket(market, { more: true })}>
            {isLoading ? t('loading') : t('loadMore', { shown: skills.length, total })}
          </Button>
        </div>
      )}
    </>
  )
}
