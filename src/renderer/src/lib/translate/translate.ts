/** The translation that is under way. There is one at a time, and it goes on while another page is open. */
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { guessTokensOf } from '../../base/api/context.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { keepOverReload } from '../../base/over-reload.ts'
import { texts } from '../../locales/texts.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { isWhole, type TranslationOutcome, type TranslationSource } from '../../stores/translate/outcome.ts'
import { type TranslateState, useTranslateStore } from '../../stores/translate-store.ts'
import { tellWaiting } from '../../stores/waiting-store.ts'
import { explainRetry } from '../agent/explain-failure.ts'
import { waitForFirstWord } from '../agent/first-word.ts'
import { describeRefusal, tellRefusal } from '../agent/model-refusal.ts'
import type { Run } from '../agent/runs.ts'
import { prepareTurnModel } from '../agent/turn-model.ts'
import type { AgentEvent } from '../agent/types.ts'
import type { MayRead } from './buffer-tools.ts'
import { findGap } from './find-gap.ts'
import { followAgent } from './follow-agent.ts'
import { offerUndo, replaceTexts } from './replace-texts.ts'
import { streamAiTranslation } from './stream-translation.ts'
import { runTranslationAgent } from './translation-agent.ts'
import { findTranslationModel } from './translation-model.ts'

/** Stands in for a session's id where the translation tells what it waits for, and is the id of its notices. */
export const TRANSLATION = 'translation'

/**
 * How often new text is shown, as in conversations: it comes more often than anyone can read it, and all of it is drawn
 * again.
 */
const SHOWN_EVERY_MS = 33

interface TranslationRun extends Run {
  /** Called with the whole translation so far. */
  write(text: string): void
  /** Ends the run: from then on nothing of it reaches the page. */
  end(outcome: TranslationOutcome): void
}

let current: TranslationRun | undefined

/** The part of the translation that has come so far stays. */
export const stopTranslation = () => current?.end({ how: 'stopped' })

const shownBefore = keepOverReload('zenthari-translation', () => {
  // A reload ends the translation, since the new page cannot go on with it.
  stopTranslation()
  const { agentMode, sourceText, selectedFile, translatedText, agentSteps, outcome } =
    useTranslateStore.getState()
  return { agentMode, sourceText, selectedFile, translatedText, agentSteps, outcome }
})
if (shownBefore) useTranslateStore.setState(shownBefore)

/** Whether the page holds only a part of this translation, to which the agent can add the rest. */
export function canGoOn(state: TranslateState): boolean {
  const { isTranslating, outcome, translatedText, sourceText, targetLanguage } = state
  const { text, targetLanguage: language } = outcome?.source ?? {}
  const isSame = text === sourceText.trim() && language === targetLanguage
  return !isTranslating && isSame && !isWhole(outcome) && translatedText.trim() !== ''
}

/**
 * Translates what is on the page now; the user may go on changing it. `mayRead` asks about a file that the agent wants to
 * see. With `goesOn`, the agent adds to the translation what is missing, in either mode.
 */
export async function translate(mayRead: MayRead, goesOn = false): Promise<void> {
  const { sourceText, sourceLanguage, targetLanguage, overrideModel, agentMode } =
    useTranslateStore.getState()
  const text = sourceText.trim()
  if (!text) return
  stopTranslation()
  toast.dismiss(TRANSLATION)
  const begun = goesOn ? useTranslateStore.getState().translatedText : ''
  const run = beginRun({ text, targetLanguage }, begun)
  const { signal } = run
  if (sourceLanguage === targetLanguage) {
    run.write(text)
    return run.end({ how: 'sameLanguage' })
  }
  try {
    const choice = findTranslationModel(useProviderStore.getState(), overrideModel)
    const wish = choice && { providerId: choice.provider.id, modelId: choice.modelId }
    const model = await prepareTurnModel(undefined, wish)
    if (signal.aborted) return
    if ('refused' in model) {
      const { title, description } = describeRefusal(model.refused)
      tellRefusal(model.refused)
      return run.end({ how: 'failed', reason: `${title}: ${description}` })
    }
    const config = { ...model.config, temperature: 0.2, thinkingEnabled: false }
    const task = { text, sourceLanguage, targetLanguage, config, signal, onText: run.write }
    const outcome =
      agentMode || begun
        ? await runTranslationAgent({ ...task, begun, mayRead, onEvent: showSteps(run, config) })
        : await stream(task, run)
    if (outcome.how === 'failed' && !signal.aborted) tellFailure(outcome.reason)
    run.end(outcome)
  } catch (error) {
    if (!signal.aborted) tellFailure(errorMessage(error))
    run.end({ how: 'failed', reason: errorMessage(error) })
  }
}

/** The user is told by a notice, since he may be on another page by now. The next translation takes it away. */
const tellFailure = (reason: string) =>
  toast.error(texts.t('translatePage.failed', { ns: 'layout' }), { id: TRANSLATION, description: reason })

function beginRun(source: TranslationSource, begun: string): TranslationRun {
  const { translatedText: before, outcome: earlier, agentSteps, ...store } = useTranslateStore.getState()
  const { beginTranslation, setTexts, endTranslation } = store
  const stop = new AbortController()
  const { signal } = stop
  let text = begun
  let timer: ReturnType<typeof setTimeout> | undefined
  beginTranslation()
  if (begun) setTexts({ translatedText: begun })

  const show = () => {
    timer = undefined
    setTexts({ translatedText: text })
  }
  const run: TranslationRun = {
    sessionId: TRANSLATION,
    signal,
    whenEnded: (task) => (signal.aborted ? task() : signal.addEventListener('abort', task)),
    write(next) {
      if (signal.aborted) return
      text = next
      timer ??= setTimeout(show, SHOWN_EVERY_MS)
    },
    end(given) {
      if (signal.aborted) return
      const outcome = given.how === 'finished' ? (findOmission(text, source.text) ?? given) : given
      clearTimeout(timer)
      current = undefined
      const isOld = !text.trim() && before !== ''
      const textBefore = isOld ? (isWhole(earlier) ? 'whole' : 'part') : undefined
      const shown: Pick<TranslationOutcome, 'textBefore' | 'source'> = {
        textBefore,
        source: isOld ? earlier?.source : source,
      }
      endTranslation({ translatedText: isOld ? before : text, outcome: { ...outcome, ...shown } })
      // Also ends whatever the run still waits for.
      stop.abort()
      if (isOld || begun || !before.trim() || isWhole(outcome)) return
      // An unfinished translation may have replaced a whole document, so that one can be brought back.
      offerUndo('textReplaced', () => {
        stopTranslation()
        replaceTexts({ translatedText: before, outcome: earlier, agentSteps }, 'textReplaced')
      })
    },
  }
  current = run
  return run
}

function findOmission(text: string, source: string): TranslationOutcome | undefined {
  const gap = findGap(text, source)
  if (gap) return { how: 'gap', gap }
  return isTooShort(text, source) ? { how: 'tooShort' } : undefined
}

/**
 * No language needs less than a quarter of the bytes of another one, so such a translation lacks something. Only short texts
 * may shrink that much.
 */
const isTooShort = (text: string, source: string) =>
  guessTokensOf(source) > 500 && guessTokensOf(text) < guessTokensOf(source) / 4

function stream(task: Parameters<typeof streamAiTranslation>[0], run: Run): Promise<TranslationOutcome> {
  const endWaiting = waitForFirstWord(run, task.config)
  const onText = (text: string) => {
    endWaiting()
    task.onText(text)
  }
  return streamAiTranslation({ ...task, onText })
}

/** Tells what the agent does, and what it waits for while it does nothing. */
function showSteps(run: Run, config: ProviderConfig): (event: AgentEvent) => void {
  let endWaiting: (() => void) | undefined
  return (event) => {
    if (run.signal.aborted) return
    endWaiting?.()
    endWaiting = undefined
    if (event.type === 'iteration_start') endWaiting = waitForFirstWord(run, config)
    else if (event.type === 'attempt_failed' && event.retryAt)
      endWaiting = tellWaiting(run, { ...explainRetry(event.error, config), until: event.retryAt })
    const { agentSteps, setTexts } = useTranslateStore.getState()
    const next = followAgent(agentSteps, event)
    if (next !== agentSteps) setTexts({ agentSteps: next })
  }
}
