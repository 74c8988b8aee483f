/*
 * Tells in one line how a translation stands or how it ended. While text is arriving the line
 * shows progress, or the wait that holds it up. Afterwards the stored outcome picks an icon and a
 * tone from a table, and a sentence is built from the details of that outcome. A second sentence
 * follows when the outcome has something to say about the text that was there before.
 */
import type { TFunction } from 'i18next'
import { Check, CircleAlert, type LucideIcon, Square, TriangleAlert } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { TRANSLATION } from '../../lib/translate/translate.ts'
import type { TranslationOutcome } from '../../stores/translate/outcome.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { useWaitingStore } from '../../stores/waiting-store.ts'
import { ToldWait } from '../chat/assistant-message/WaitingLine.tsx'
import { shortModelName } from '../models/short-name.ts'
import type { Tone } from '../ui/Badge.tsx'
import { Spinner } from '../ui/Spinner.tsx'

/**
 * One entry for each outcome, which the record type enforces. A stop by the user has no tone, as
 * it is neither a success nor a problem.
 */
const LOOKS: Record<TranslationOutcome['how'], { icon: LucideIcon; tone?: Tone }> = {
  finished: { icon: Check, tone: 'success' },
  sameLanguage: { icon: Check, tone: 'success' },
  tooShort: { icon: TriangleAlert, tone: 'warning' },
  gap: { icon: TriangleAlert, tone: 'warning' },
  stopped: { icon: Square },
  cutOff: { icon: TriangleAlert, tone: 'warning' },
  tooManyRounds: { icon: TriangleAlert, tone: 'warning' },
  failed: { icon: CircleAlert, tone: 'danger' },
}

/** Says whether the text above is whole, also to a user who comes back later. */
export function StateLine() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const isTranslating = useTranslateStore((state) => state.isTranslating)
  const outcome = useTranslateStore((state) => state.outcome)
  const hasText = useTranslateStore((state) => state.translatedText !== '')
  // Before the first piece of text has come, this branch is passed over, and the line shows the
  // stored outcome, if there is one.
  if (isTranslating && hasText) {
    return (
      <p className="translate-state">
        <UnderWay />
      </p>
    )
  }
  if (!outcome) return null
  const { icon: Icon, tone } = LOOKS[outcome.how]
  return (
    <p role="status" className="translate-state" data-tone={tone}>
      <Icon aria-hidden />
      <span>
        {describe(outcome, hasText, t)}
        {outcome.textBefore && <span className="block">{t(`outcome.textBefore.${outcome.textBefore}`)}</span>}
      </span>
    </p>
  )
}

/** Shows that a translation goes on, or what it waits for. */
export function UnderWay() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const isAgent = useTranslateStore((state) => state.agentMode)
  // Waits of conversations stand in the same list, so they are told apart by session id. Of
  // several waits for the translation, the last one counts.
  const wait = useWaitingStore(({ waits }) => waits.findLast(({ sessionId }) => sessionId === TRANSLATION))
  return (
    <>
      <Spinner className="size-3.5" />
      {wait ? <ToldWait {...wait} /> : t(isAgent ? 'agentTranslating' : 'translating')}
    </>
  )
}

function describe(
  outcome: TranslationOutcome,
  hasText: boolean,
  t: TFunction<'layout', 'translatePage'>,
): string {
  switch (outcome.how) {
    case 'finished': {
      const finished = t('outcome.finished', { model: shortModelName(outcome.model) })
      return outcome.said ? t('outcome.saidMore', { finished, said: outcome.said }) : finished
    }
    case 'cutOff':
      return t(`outcome.${outcome.reason}`)
    // What is left after `what` and `first` are taken out are the values for the sentence. If the
    // first missing item has a name, the sentence is wrapped in another that names it.
    case 'gap': {
      const { what, first, ...counts } = outcome.gap
      const missing = t(`outcome.gap.${what}`, counts)
      return first ? t('outcome.gap.first', { missing, name: first }) : missing
    }
    case 'tooManyRounds':
      return t('outcome.tooManyRounds', { count: outcome.count })
    // The reason is given as broken off only when the text shown belongs to this run. If
    // `textBefore` is set, the caller adds a sentence about that text, so the bare reason is
    // enough here.
    case 'failed': {
      const { reason, textBefore } = outcome
      return hasText && !textBefore ? t('outcome.brokenOff', { reason }) : reason
    }
    // The other outcomes carry no details, and their name is the translation key itself.
    default:
      return t(`outcome.${outcome.how}`)
  }
}
