/*
 * Shows the rounds of the translating agent from the store, each with its tool calls, and a badge
 * for the state of the whole run. While a translation runs, the last round counts as the current
 * one and shows a spinner whenever none of its calls is at work. Afterwards the badge is derived
 * from the stored outcome, and rounds without calls are left out.
 */
import { useTranslation } from 'react-i18next'
import { isKey } from '../../base/is-key.ts'
import { useFollowEnd } from '../../hooks/use-follow-end.ts'
import { formatNumber } from '../../locales/combine.ts'
import { en } from '../../locales/en.ts'
import type { TranslationCall } from '../../stores/translate/agent-steps.ts'
import type { TranslationOutcome } from '../../stores/translate/outcome.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { failureText } from '../chat/tool-call/failure-text.ts'
import { Badge, type Tone } from '../ui/Badge.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { StatusDot } from '../ui/StatusDot.tsx'

/** What the agent does and has done, round by round. */
export function AgentTimeline() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const rounds = useTranslateStore((state) => state.agentSteps)
  const isTranslating = useTranslateStore((state) => state.isTranslating)
  // The box gets the rounds and whether a translation runs, so that it can follow new steps at its
  // end.
  const box = useFollowEnd<HTMLDivElement>(rounds, isTranslating)
  return (
    <aside>
      <header>
        <h2>{t('agentSteps')}</h2>
        <State />
      </header>
      <div ref={box} className="translate-rounds">
        {rounds.map(({ calls }, index) => {
          // The last round is current just while translating. With three rounds that is index 2,
          // and once the run ends no round is current.
          const isCurrent = isTranslating && index === rounds.length - 1
          // The last round is left out: it has no tool calls, and the agent only says that it is done.
          if (!calls.length && !isCurrent) return null
          // The heading counts from one and by position, so a round that is left out keeps its
          // number: if the second of three had no calls, the headings would read 1 and 3.
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a round is known by its number
            <section key={index}>
              <h3>{t('agentIterationLabel', { n: index + 1 })}</h3>
              <ul>
                {calls.map((call) => (
                  <Call key={call.id} {...call} />
                ))}
                {isCurrent && !calls.some(isUnderWay) && (
                  <li>
                    <Spinner className="size-3.5 text-info" />
                    <span>…</span>
                  </li>
                )}
              </ul>
            </section>
          )
        })}
      </div>
    </aside>
  )
}

/**
 * Whatever is neither completed nor failed counts as under way, so a call that still waits to
 * start also holds back the spinner of its round.
 */
const isUnderWay = ({ status }: TranslationCall) => status !== 'completed' && status !== 'error'

/**
 * Folds the outcomes into four labels, each of which is the end of a translation key: "Done"
 * becomes `agentDone`. Cut off, too short, gap and too many rounds all read as unfinished. The
 * record type demands an entry for each outcome, so a new one fails the type check until it is
 * given a label.
 */
const STATES: Record<
  TranslationOutcome['how'],
  { label: 'Done' | 'Stopped' | 'Unfinished' | 'Failed'; tone?: Tone }
> = {
  finished: { label: 'Done', tone: 'success' },
  sameLanguage: { label: 'Done', tone: 'success' },
  stopped: { label: 'Stopped' },
  cutOff: { label: 'Unfinished', tone: 'warning' },
  tooShort: { label: 'Unfinished', tone: 'warning' },
  gap: { label: 'Unfinished', tone: 'warning' },
  tooManyRounds: { label: 'Unfinished', tone: 'warning' },
  failed: { label: 'Failed', tone: 'danger' },
}

function State() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const isTranslating = useTranslateStore((state) => state.isTranslating)
  // Selects a boolean and not the list, so the badge is not drawn again for each new step.
  const hasSteps = useTranslateStore((state) => state.agentSteps.length > 0)
  const how = useTranslateStore((state) => state.outcome?.how)
  if (isTranslating) {
    return (
      <Badge tone="info" live>
        {t('agentRunning')}
      </Badge>
    )
  }
  // An outcome counts here only if there are steps to go with it. Without steps, or without an
  // outcome, the badge says idle.
  const state = hasSteps && how && STATES[how]
  return state ? <Badge tone={state.tone}>{t(`agent${state.label}`)}</Badge> : <Badge>{t('agentIdle')}</Badge>
}

function Call({ tool, subject, length, status, failure }: TranslationCall) {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const { t: chat } = useTranslation('chat', { keyPrefix: 'toolCall.callStatus' })
  // The subject comes first, then the length. The length is compared with undefined, so that a
  // length of 0 is still shown as a count.
  const detail = subject ?? (length === undefined ? '' : t('characters', { count: formatNumber(length) }))
  return (
    <li>
      <StatusDot status={status} label={chat(status)} />
      <span className="truncate" title={detail}>
        {tool} <code>{detail}</code>
      </span>
      {failure && (
        <small>
          {isKey(en.layout.translatePage.callFailed, failure.reason)
            ? t(`callFailed.${failure.reason}`)
            : failureText(failure)}
        </small>
      )}
    </li>
  )
}
