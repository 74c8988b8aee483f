import { expect, test } from 'vitest'
import type { ModelRecord } from '../../../stores/provider/records.ts'
import { buildModelRecord, type ModelDraft, startModelDraft } from './model-form.ts'
import { readThinkingDraft, startThinkingDraft, type ThinkingDraft } from './thinking-form.ts'

const DEFAULTS = {
  id: 'm',
  name: 'm',
  enabled: true,
  category: 'chat',
  enablePromptCache: true,
  enableSystemPromptCache: true,
}

const full: ModelRecord = {
  ...DEFAULTS,
  category: 'image',
  enabled: false,
  type: 'anthropic',
  contextLength: 0,
  inputPrice: 0.25,
  icon: 'claude',
  responseSummary: 'auto',
  enablePromptCache: false,
  supportsVision: true,
  supportsFunctionCall: false,
  supportsThinking: true,
  thinkingConfig: { bodyParams: {} },
}

test.each<[string, ModelRecord | undefined, Partial<ModelDraft>, object]>([
  ['a new model of which only the id is known', undefined, { id: ' m ' }, DEFAULTS],
  ['a model that nobody has changed', full, {}, full],
  [
    'a model whose fields were cleared and switched back',
    full,
    {
      type: 'none',
      category: 'chat',
      contextLength: '',
      inputPrice: '',
      icon: '',
      responseSummary: 'none',
      enablePromptCache: true,
      supportsVision: false,
      supportsFunctionCall: true,
    },
    { ...DEFAULTS, enabled: false, supportsThinking: true, thinkingConfig: { bodyParams: {} } },
  ],
  [
    'numbers that are none',
    undefined,
    {
      id: 'm',
      contextLength: '128000.7 tokens',
      maxOutputTokens: '-5',
      outputPrice: 'free',
      inputPrice: '.5',
    },
    { ...DEFAULTS, contextLength: 128_000, inputPrice: 0.5 },
  ],
])('the form gives %s', (_name, initial, changes, record) => {
  expect(buildModelRecord({ ...startModelDraft(initial), ...changes }, initial)).toEqual(record)
})

const thinking = {
  bodyParams: { a: 1 },
  disabledBodyParams: { a: 0 },
  forceTemperature: 1,
  reasoningEffortLevels: ['low', 'high'],
  defaultReasoningEffort: 'low',
}
const { reasoningEffortLevels, defaultReasoningEffort } = thinking

test.each<[string, Partial<ThinkingDraft>, object]>([
  ['is kept when nothing was changed', {}, { config: thinking }],
  [
    'keeps its efforts when all else is cleared',
    { bodyParams: '{}', disabledBodyParams: ' ', forceTemperature: 'warm' },
    { config: { bodyParams: {}, reasoningEffortLevels, defaultReasoningEffort } },
  ],
  ['must be JSON', { bodyParams: '{a: 1}' }, { problems: { bodyParams: 'thinkJsonInvalid' } }],
  [
    'must be an object',
    { bodyParams: '[1, 2]', disabledBodyParams: 'null' },
    { problems: { bodyParams: 'thinkJsonObjError', disabledBodyParams: 'thinkJsonObjError' } },
  ],
])('the thinking of a model %s', (_name, changes, result) => {
  expect(readThinkingDraft({ ...startThinkingDraft(thinking), ...changes }, thinking)).toEqual(result)
})
