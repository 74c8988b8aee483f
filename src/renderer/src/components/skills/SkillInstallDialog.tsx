/*
 * Renders the pending install held in the install store: notices, findings, the skill's files, and
 * the buttons that cancel or confirm. Dialog, findings, badge and buttons all pass that one
 * pending object through the same judging function, so colour, wording and button style follow a
 * single verdict. The verdict only informs. What keeps the install button disabled is a scan that
 * is not there yet, a review still running, or a name that is already taken. Reviewing, installing
 * and closing are left to the functions of install-skill, and the dialog follows whatever the
 * store holds next.
 */
import {
  Check,
  CircleCheck,
  LoaderCircle,
  Shield,
  ShieldAlert,
  ShieldCheck,
  TriangleAlert,
  X,
} from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import type { SkillRisk, SkillScanResult } from '#shared/services/skills.ts'
import { isKey } from '../../base/is-key.ts'
import { sum } from '../../hooks/use-undrawn.ts'
import { beginReview, closeInstallDialog, confirmInstall } from '../../lib/skills/install-skill.ts'
import { type PendingInstall, risksOf, useInstallStore } from '../../stores/skill-install-store.ts'
import { Badge } from '../ui/Badge.tsx'
import { Button } from '../ui/Button.tsx'
import { Dialog } from '../ui/Dialog.tsx'
import { ErrorState } from '../ui/EmptyState.tsx'
import { Notice } from '../ui/Notice.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { FileListSection } from './FileListSection.tsx'
import { sizeOfAll } from './format.ts'
import { SkillText } from './SkillText.tsx'
import './skills.css'
import { withNote, withValue } from '../../locales/combine.ts'

/** Shows what a skill would bring, before any of it is where agents look for skills. */
export function SkillInstallDialog() {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const pending = useInstallStore((state) => state.pending)
  // With nothing pending the whole tree unmounts, which also forgets the file being read and
  // whether all findings were unfolded.
  if (!pending) return null
  const { scan, error, replaces } = pending
  // The tone is used only once there is a scan. Before that the dialog has neither tone nor icon,
  // so it shows no verdict while it waits.
  const { tone } = judge(pending)
  const Icon = { danger: ShieldAlert, warning: Shield, success: ShieldCheck }[tone]
  // The body has three states: with a scan come notices, findings and files; with only an error,
  // the failure; with neither, the spinner. An error beside a scan means that adding failed, so
  // the findings stay readable.
  return (
    <Dialog
      open
      size="lg"
      title={withValue(t('installSkill'), pending.name)}
      {...(scan && { tone, icon: <Icon aria-hidden /> })}
      onOpenChange={closeInstallDialog}
      className="skill-install"
      footer={<Buttons pending={pending} />}
    >
      {scan && (
        <>
          {error && (
            <Notice tone="danger" icon={<TriangleAlert aria-hidden />}>
              {t('addFailed', { error })}
            </Notice>
          )}
          {replaces && (
            <Notice tone="warning" icon={<TriangleAlert aria-hidden />}>
              {t('replaces', { name: scan.name })}
            </Notice>
          )}
          {isTaken(pending) && (
            <Notice tone="warning" icon={<TriangleAlert aria-hidden />}>
              {t('isInstalled', { name: scan.name })}
            </Notice>
          )}
          <Findings pending={pending} />
          <Contents scan={scan} />
        </>
      )}
      {!scan && error && <ErrorState title={t('notPrepared')} description={error} />}
      {!scan && !error && (
        <div className="skill-waiting">
          <Spinner className="size-6" label={t('scanning')} />
          <p aria-hidden>{t('scanning')}</p>
        </div>
      )}
    </Dialog>
  )
}

/** Another skill with this name is installed, and is not replaced unasked. */
const isTaken = ({ scan, replaces }: PendingInstall) => scan?.isInstalled === true && !replaces

/**
 * The position is the rank for sorting, so the gravest severity has to stay first.
 */
const ORDER: SkillRisk['severity'][] = ['danger', 'warning', 'safe']

/**
 * Derives everything the dialog says about risk from the pending install. It keeps no state, so
 * each component can call it again and get the same verdict.
 */
function judge(pending: PendingInstall) {
  // Sorts a copy, which leaves the array from risksOf untouched. Findings of equal severity keep
  // their order.
  const risks = risksOf(pending).toSorted(
    (one, other) => ORDER.indexOf(one.severity) - ORDER.indexOf(other.severity),
  )
  // One entry can stand for several alike findings: an entry with more = 4 counts as 5, one
  // without it as 1. The counts can therefore exceed the number of rows.
  const count = (severity: SkillRisk['severity']) =>
    sum(risks.map((risk) => (risk.severity === severity ? 1 + (risk.more ?? 0) : 0)))
  const [dangers, warnings] = [count('danger'), count('warning')]
  const { review } = pending
  // Either source is enough to refuse: one danger finding outweighs a passed review, and a failed
  // review outweighs a list without dangers.
  const isRefused = dangers > 0 || (review.state === 'done' && !review.passed)
  // A review that is running or missing leaves doubt even without findings, so success needs a
  // finished, passed review and no warnings. With 0 dangers, 2 warnings and a passed review, the
  // tone is warning.
  const isUnsure = warnings > 0 || review.state !== 'done'
  const tone = isRefused ? 'danger' : isUnsure ? 'warning' : 'success'
  return { risks, dangers, warnings, isRefused, tone } as const
}

/** How many findings are shown at once: a stranger's skill may have thousands. */
const SHOWN_AT_ONCE = 100

function Findings({ pending }: { pending: PendingInstall }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const { review } = pending
  const { risks, dangers, warnings, tone } = judge(pending)
  const [showsAll, setShowsAll] = useState(false)
  // Cuts after the sorting, so the dangers come first among the rows shown. Of 250 entries, 100
  // are drawn until the button unfolds the rest.
  const shown = showsAll ? risks : risks.slice(0, SHOWN_AT_ONCE)
  const hasRisks = dangers > 0 || warnings > 0
  // The shield is left for one case: no risks were found, but the review has not finished or never
  // took place.
  const Icon = hasRisks || tone === 'danger' ? TriangleAlert : tone === 'success' ? CircleCheck : Shield
  // A count of zero drops out of the summary. If both are zero, the words for no risks appear,
  // except when the tone is danger: then the review itself has refused, and those words would
  // contradict it.
  return (
    <section className="skill-findings" data-tone={tone} aria-label={t('securityReview')}>
      <header>
        <Icon aria-hidden />
        <h3>{t('securityReview')}</h3>
        <span>
          {[dangers && `${dangers} ${t('riskDanger')}`, warnings && `${warnings} ${t('riskWarning')}`]
            .filter(Boolean)
            .join('\u2002') || (tone === 'danger' ? null : t('noRisks'))}
        </span>
        <Verdict pending={pending} />
      </header>
      {risks.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a long list is scrolled with the keys
        <ul tabIndex={0}>
          {shown.map((risk, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: findings are only added
            <Finding key={index} risk={risk} />
          ))}
          {shown.length < risks.length && (
            <li>
              <Button size="sm" onClick={() => setShowsAll(true)}>
                {t('allFindings', { count: risks.length })}
              </Button>
            </li>
          )}
        </ul>
      )}
      {review.state === 'running' && review.text && <pre>{review.text}</pre>}
      {review.state === 'missing' && (
        <p>
          {t('notReviewedDesc', { reason: review.reason })}
          {review.isOffered && (
            <Button
              size="sm"
              className="ml-2"
              disabled={pending.isInstalling}
              onClick={() => void beginReview()}
            >
              {t('beginReview')}
            </Button>
          )}
        </p>
      )}
    </section>
  )
}

function Verdict({ pending }: { pending: PendingInstall }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const { review } = pending
  // Comes before the refusal, so a danger finding does not hide that the agent is still at work.
  if (review.state === 'running')
    return (
      <Badge tone="info" role="status">
        <LoaderCircle aria-hidden className="ui-spinner" />
        {t('agentReview')}: {t('agentReviewing')}
      </Badge>
    )
  if (judge(pending).isRefused)
    return (
      <Badge tone="danger" role="status">
        <X aria-hidden />
        {t('agentReviewFailed')}
      </Badge>
    )
  if (review.state === 'missing')
    return (
      <Badge tone="warning" role="status">
        <ShieldAlert aria-hidden />
        {t('notReviewed')}
      </Badge>
    )
  // Reached only without danger findings and with a review that passed. Warnings may still be
  // listed beside this badge.
  return (
    <Badge tone="success" role="status">
      <Check aria-hidden />
      {t('agentReviewPassed')}
    </Badge>
  )
}

const SEVERITIES = {
  danger: { text: 'riskDanger', tone: 'danger' },
  warning: { text: 'riskWarning', tone: 'warning' },
  safe: { text: 'riskSafe', tone: 'success' },
} as const

/**
 * Translation keys for the known categories. One that is not listed here is shown under its raw
 * name.
 */
const CATEGORIES = {
  shell: 'riskShellCommand',
  execution: 'riskExecution',
  network: 'riskNetwork',
  credential: 'riskCredential',
  filesystem: 'riskFileSystem',
  exfiltration: 'riskExfiltration',
  instructions: 'riskInstructions',
  unknown: 'riskUnknown',
} as const

function Finding({ risk: { severity, category, detail, file, line, more } }: { risk: SkillRisk }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const { text, tone } = SEVERITIES[severity]
  // Fetches the whole table of translated findings, since a detail may be either a key in it or
  // free text, which is then shown as it stands.
  const own = t('findings', { returnObjects: true })
  // The place reads file:12 when a line is known, and just the file when it is absent or 0.
  return (
    <li>
      <Badge tone={tone} data-outline={severity === 'danger' ? undefined : ''}>
        {t(text)}
      </Badge>
      <span>
        <b>{withValue(isKey(CATEGORIES, category) ? t(CATEGORIES[category]) : category)}</b>
        {withNote(isKey(own, detail) ? own[detail] : detail, more ? t('alike', { count: more }) : undefined)}
      </span>
      <code>{line ? `${file}:${line}` : file}</code>
    </li>
  )
}

const SKILL_FILE = 'SKILL.md'
/** Longer files, except SKILL.md, can't be opened here: nobody reads them beside it, and drawing them takes a while. */
const LONGEST_SHOWN = 200_000

function Contents({ scan: { files, skillMdContent, texts } }: { scan: SkillScanResult }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const [shown, setShown] = useState(SKILL_FILE)
  const count = t('filesCount', { count: files.length, size: sizeOfAll(files) })
  // Gives undefined for a file that has no text here or is too long, and the list uses that to
  // tell which files can be opened. SKILL.md comes from its own field and skips the length limit.
  const find = (name: string) =>
    name === SKILL_FILE
      ? skillMdContent
      : texts.find(({ path, content }) => path === name && content.length <= LONGEST_SHOWN)?.content
  // The key on the text makes a new element for each file, so the scroll position of the last one
  // is not carried over.
  return (
    <div className="skill-contents">
      <FileListSection
        title={t('filesLabel')}
        count={count}
        files={files}
        reading={{ shown, isText: (name) => find(name) !== undefined, show: setShown }}
      />
      <section aria-label={shown}>
        <h3 className="truncate">{shown}</h3>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled with the keys */}
        <pre key={shown} tabIndex={0} className="skill-source">
          <SkillText>{find(shown) ?? ''}</SkillText>
        </pre>
      </section>
    </div>
  )
}

function Buttons({ pending }: { pending: PendingInstall }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const { scan, review, isInstalling, replaces, version, error } = pending
  const { isRefused, tone } = judge(pending)
  // Danger findings are deliberately absent here: they change the words and the look of the
  // button, but the user may still go on.
  const isReady = scan !== undefined && review.state !== 'running' && !isTaken(pending)
  const install = async () => {
    const name = await confirmInstall()
    // No name means that nothing was installed, so there is no success message and the focus
    // stays.
    if (name === undefined) return
    toast.success(replaces ? t(version === undefined ? 'synced' : 'versionRestored') : t('added', { name }))
    // Waits a frame so that the list can draw the new row before it is looked up. A replaced skill
    // keeps the focus where it is.
    if (!replaces) requestAnimationFrame(focusInstalled)
  }
  // The order matters: a refused or missing review is named even when a skill is being replaced,
  // so the plain words for replacing appear only without that doubt.
  const words = isInstalling
    ? 'installing'
    : isRefused || review.state === 'missing'
      ? 'installAnyway'
      : replaces
        ? 'replace'
        : 'installSafe'
  const cancel = (
    <Button disabled={isInstalling} onClick={closeInstallDialog}>
      {t('cancel')}
    </Button>
  )
  // Nothing was prepared, so there is nothing to install. If the error came after a scan, the
  // install button stays and can be pressed again.
  if (!scan && error) return cancel
  // Destructive marks a refusal, primary a review that passed even if warnings remain, and
  // secondary one that is running or missing.
  return (
    <>
      {cancel}
      <Button
        variant={
          isRefused ? 'destructive' : tone === 'success' || review.state === 'done' ? 'primary' : 'secondary'
        }
        busy={isInstalling}
        disabled={!isReady}
        // Ignores the second half of a double click, which would install what nobody has read.
        onClick={(event) => event.detail < 2 && void install()}
      >
        {t(words)}
      </Button>
    </>
  )
}

/** Puts the focus on the new skill, since an install leads from the market to the list of installed skills. */
const focusInstalled = () => document.querySelector<HTMLElement>('.skill-row[aria-current]')?.focus()
