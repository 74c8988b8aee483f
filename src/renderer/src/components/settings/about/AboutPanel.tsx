/*
 * Shows the application's about page: a heading, a block of product facts, a block of feature
 * texts and a closing summary. AboutPanel lays out the grid and places Product and Workflow in it.
 * Neither takes props, since the texts come from the `about` part of the settings translations,
 * and the version and license from package.json. Two buttons hand the addresses from
 * project-pages.ts to `openOutside`. Nothing here holds state.
 */
import { GitBranch, Layers, ExternalLink as LinkIcon, ShieldCheck, Sparkles } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { license, version } from '../../../../../../package.json'
import { openOutside } from '../../../lib/open-outside.ts'
import { Button } from '../../ui/Button.tsx'
import { PanelHeading } from '../page/PanelHeading.tsx'
import { RELEASES, REPOSITORY } from './project-pages.ts'

/**
 * A name is also part of two translation keys: 'plugins' leads to `featureCards.plugins.title` and
 * `featureCards.plugins.desc`, so a new entry needs both texts. `as const` keeps the names as
 * literals, so the composed keys don't widen to plain strings.
 */
const FEATURES = [
  { icon: Sparkles, name: 'orchestration' },
  { icon: ShieldCheck, name: 'permission' },
  { icon: Layers, name: 'plugins' },
] as const

export function AboutPanel() {
  const { t } = useTranslation('settings', { keyPrefix: 'about' })
  // The blocks are stacked until the container, not the window, is 600px wide. From then on
  // Product and Workflow share a row at 2:1, and the summary spans both columns below them.
  return (
    <>
      <div className="relative">
        <PanelHeading title={t('title')}>{t('subtitle')}</PanelHeading>
        <Button
          icon={<GitBranch aria-hidden />}
          className="absolute top-1 right-0"
          onClick={() => void openOutside(REPOSITORY)}
        >
          GitLab
        </Button>
      </div>
      <div className="grid gap-3 @min-[600px]:grid-cols-[2fr_1fr]">
        <Product />
        <Workflow />
        <p className="col-span-full rounded-md border border-dashed border-line-strong p-3.5 text-ink-soft">
          {t('summary')}
        </p>
      </div>
    </>
  )
}

function Product() {
  const { t } = useTranslation('settings', { keyPrefix: 'about' })
  // Pairs of label and value. The translated label is also the React key of its entry, so the four
  // labels have to differ in each language.
  const facts = [
    [t('version'), version],
    [t('framework'), 'Node.js · React · TypeScript'],
    [t('ui'), 'Radix UI · Tailwind CSS'],
    [t('license'), license],
  ]
  return (
    <section className="rounded-md border border-line p-3.5">
      <div className="flex gap-3">
        <span className="grid size-12 shrink-0 place-content-center rounded-lg bg-accent text-2xl font-semibold text-on-accent">
          Z
        </span>
        <div className="min-w-0">
          <div className="text-xs text-ink-faint uppercase">{t('heroTagline')}</div>
          <h3 className="text-lg font-semibold">Zenthari</h3>
        </div>
      </div>
      <p className="mt-2 text-ink-soft">{t('heroDescription')}</p>
      <dl className="mt-3.5 grid grid-cols-2 gap-3 border-t border-line pt-3.5">
        {facts.map(([name, value]) => (
          <div key={name}>
            <dt className="text-xs text-ink-faint uppercase">{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}

function Workflow() {
  const { t } = useTranslation('settings', { keyPrefix: 'about' })
  // The section is a flex column so that `mt-auto` can push the button to the bottom when the grid
  // stretches this block to Product's height. The icon is renamed to `Icon` below because JSX
  // takes a lowercase tag for an HTML element.
  return (
    <section className="flex flex-col gap-3 rounded-md border border-line p-3.5">
      <div>
        <div className="text-xs text-ink-faint">{t('workflowLabel')}</div>
        <h3 className="font-semibold">{t('workflowTitle')}</h3>
        <p className="mt-1 text-xs text-ink-soft">{t('workflowDescription')}</p>
      </div>
      {FEATURES.map(({ icon: Icon, name }) => (
        <div key={name} className="flex gap-2">
          <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-ink-faint" />
          <div>
            <b className="font-medium">{t(`featureCards.${name}.title`)}</b>
            <p className="text-xs text-ink-faint">{t(`featureCards.${name}.desc`)}</p>
          </div>
        </div>
      ))}
      <Button
        icon={<LinkIcon aria-hidden />}
        className="mt-auto w-full"
        onClick={() => void openOutside(RELEASES)}
      >
        {t('workflowCta')}
      </Button>
    </section>
  )
}
