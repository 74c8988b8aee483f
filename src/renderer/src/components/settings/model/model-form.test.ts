/*
 * Checks the round trip of two forms: a record becomes a draft, the draft is changed the way a
 * user would change it, and the reader turns it back. For a model the result holds just the fields
 * that differ from the start. For the thinking it is a whole config, or the problems of each JSON
 * text.
 */
import { expect, test } from 'vitest'
import type { ModelRecord } from '../../../stores/provider/records.ts'
import { type ModelDraft, readModelDraft, startModelDraft } from './model-form.ts'
import { readThinkingDraft, startThinkingDraft, type ThinkingDraft } from './thinking-form.ts'

/**
 * The draft has no `enabled`, so that field can't turn up among the changes. 0 and false pass
 * through `??` as they are.
 */
const full: ModelRecord = {
  id: 'm',
  name: 'M',
  enabled: false,
  category: 'image',
  type: 'anthropic',
  contextLength: 0,
  inputPrice: 0.25,
  icon: 'claude',
  responseSummary: 'detailed',
  enablePromptCache: false,
  supportsVision: true,
}

// In the second row ' ' is trimmed to nothing and 'none' stands for no type, so both are given as
// undefined.
test.each<[string, ModelRecord | undefined, Partial<ModelDraft>, object]>([
  ['nothing where nobody has changed it', full, {}, {}],
  [
    'what was changed, emptied and switched',
    full,
    {
      name: ' ',
      type: 'none',
      category: 'chat',
      contextLength: undefined,
      icon: '',
      enablePromptCache: true,
    },
    {
      name: undefined,
      type: undefined,
      category: 'chat',
      contextLength: undefined,
      icon: undefined,
      enablePromptCache: true,
    },
  ],
])('the form gives %s', (_name, initial, changes, fields) => {
  // `initial` is needed twice, to fill the draft and to compare with it.
  expect(readModelDraft({ ...startModelDraft(initial), ...changes }, initial)).toEqual(fields)
})

const thinking = {
  bodyParams: { a: 1 },
  disabledBodyParams: { a: 0 },
  forceTemperature: 1,
  reasoningEffortLevels: ['low', 'high'],
  defaultReasoningEffort: 'low',
}
const { reasoningEffortLevels, defaultReasoningEffort } = thinking

// '{a: 1}' fails to parse for want of quotes, while '[1, 2]' and 'null' parse but are no plain
// objects. A blank text is allowed for `disabledBodyParams` and leaves the key out.
test.each<[string, Partial<ThinkingDraft>, object]>([
  ['is kept when nothing was changed', {}, { config: thinking }],
  [
    'keeps its efforts when all else is cleared',
    { bodyParams: '{}', disabledBodyParams: ' ', forceTemperature: undefined },
    { config: { bodyParams: {}, reasoningEffortLevels, defaultReasoningEffort } },
  ],
  ['must be JSON', { bodyParams: '{a: 1}' }, { problems: { bodyParams: 'thinkJsonInvalid' } }],
  [
    'must be an object',
    { bodyParams: '[1, 2]', disabledBodyParams: 'null' },
    { problems: { bodyParams: 'thinkJsonObjError', disabledBodyParams: 'thinkJsonObjError' } },
  ],
])('the thinking of a model %s', (_name, changes, result) => {
  // The draft carries no efforts; they reach the config through the second argument.
  expect(readThinkingDraft({ ...startThinkingDraft(thinking), ...changes }, thinking)).toEqual(result)
})
