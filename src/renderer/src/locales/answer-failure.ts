import { blocksOf, type FailureBlock, type UnifiedMessage } from '../base/api/messages.ts'
import { withNote } from './combine.ts'
import { texts } from './texts.ts'

/** Why an answer has failed, in the language that the screen has now. */
export const answerFailure = ({ reason, text }: FailureBlock): string =>
  reason ? withNote(texts.t(`bots.${reason}`, { ns: 'chat' }), text) : text

export const failuresOf = (message: Pick<UnifiedMessage, 'content'>): string[] =>
  blocksOf(message).flatMap((block) => (block.type === 'failure' ? answerFailure(block) : []))
