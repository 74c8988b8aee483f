/*
 * Gets a translation as one streamed answer and turns whatever happens into an outcome, so a
 * request that fails is returned and not thrown. Each piece goes through `unwrap` on its way to
 * `onText`, and the last state of it decides at the end whether anything usable has come. Errors
 * are sorted in order: cut-offs first, then a source that is too long, then everything else.
 */
import { isByFilter, isTooLong } from '../../base/api/failure-kind.ts'
import type { CutOff } from '../../base/api/messages.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { ProviderRequestError } from '../../base/api/provider-request-error.ts'
import { texts } from '../../locales/texts.ts'
import type { Languages } from '../../stores/translate/languages.ts'
import type { TranslationOutcome } from '../../stores/translate/outcome.ts'
import { askModel } from '../agent/ask-model.ts'
import { EmptyAnswerError, explainFailure } from '../agent/explain-failure.ts'
import { buildTranslationSystemPrompt, unwrap, wrapSource } from './prompts.ts'

interface StreamedTranslation extends Languages {
  text: string
  config: ProviderConfig
  signal: AbortSignal
  /** Called with the whole translation so far. */
  onText(text: string): void
}

/** Has a model write the whole translation in one answer. */
export async function streamAiTranslation({
  text,
  config,
  signal,
  onText,
  ...languages
}: StreamedTranslation): Promise<TranslationOutcome> {
  let said = ''
  try {
    await askModel({
      config,
      systemPrompt: buildTranslationSystemPrompt(languages),
      text: wrapSource(text),
      signal,
      onText(text) {
        // `text` is the whole answer so far, so it is unwrapped anew each time and replaces
        // `said`.
        said = unwrap(text)
        onText(said)
      },
    })
    if (!said.trim()) throw new EmptyAnswerError()
    return { how: 'finished', model: config.model }
  } catch (error) {
    const cutOff = readCutOff(error)
    if (!cutOff && isTooLong(error)) {
      return { how: 'failed', reason: texts.t('translatePage.agentHasNoRoom', { ns: 'layout' }) }
    }
    if (!cutOff) return { how: 'failed', reason: explainFailure(error, config) }
    // A cut-off with visible text leaves a usable part. Without any, a length limit means that the
    // thoughts have used up the answer.
    if (said.trim()) return { how: 'cutOff', reason: cutOff }
    const cause = cutOff === 'length' ? 'thoughts' : 'filtered'
    return { how: 'failed', reason: texts.t(`answer.cutOff.${cause}`, { ns: 'chat' }) }
  }
}

function readCutOff(error: unknown): CutOff | undefined {
  const type = error instanceof ProviderRequestError ? error.errorType : undefined
  if (type === 'length' || type === 'filter') return type
  return error instanceof Error && isByFilter(error) ? 'filter' : undefined
}
