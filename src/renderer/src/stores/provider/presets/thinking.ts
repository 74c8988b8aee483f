/** How the models' thinking is switched on, and which efforts the user may choose. */
import type { ThinkingConfig } from '../../../base/api/provider.ts'

type Effort = 'none' | 'minimal' | 'low' | 'medium' | 'high' | 'xhigh'

/** In Chat Completions the effort is a key of the request's body. */
const chatEffort = (preset: Effort, ...levels: Effort[]): ThinkingConfig => ({
  bodyParams: { reasoning_effort: preset },
  reasoningEffortLevels: levels,
  defaultReasoningEffort: preset,
})

/** In the Responses format the adapter writes the effort itself. */
const responsesEffort = (...levels: Effort[]): ThinkingConfig => ({
  bodyParams: {},
  reasoningEffortLevels: levels,
  defaultReasoningEffort: 'medium',
})

/** A field that several vendors have, under the same name. */
const thinkingSwitch: ThinkingConfig = {
  bodyParams: { thinking: { type: 'enabled' } },
  disabledBodyParams: { thinking: { type: 'disabled' } },
}

export const thinking = {
  // Anthropic accepts no other temperature while the model thinks.
  claude: { bodyParams: { thinking: { type: 'enabled', budget_tokens: 10_000 } }, forceTemperature: 1 },
  claudeHaiku: { bodyParams: { thinking: { type: 'enabled', budget_tokens: 8000 } }, forceTemperature: 1 },
  kimi: { ...thinkingSwitch, forceTemperature: 1 },
  mimo: thinkingSwitch,
  /** DeepSeek's models take the same switch. */
  qwen: { bodyParams: { enable_thinking: true } },
  glm: thinkingSwitch,
  gemini: { bodyParams: { reasoning_effort: 'medium' } },

  oSeries: chatEffort('medium', 'low', 'medium', 'high'),
  gpt5Chat: chatEffort('medium', 'minimal', 'low', 'medium', 'high'),
  gpt5ProChat: chatEffort('high', 'high'),
  gpt51Chat: chatEffort('medium', 'none', 'minimal', 'low', 'medium', 'high', 'xhigh'),
  gpt52Chat: chatEffort('medium', 'none', 'low', 'medium', 'high', 'xhigh'),
  gpt52CodexChat: chatEffort('medium', 'low', 'medium', 'high', 'xhigh'),

  gpt5: responsesEffort('minimal', 'low', 'medium', 'high'),
  gpt51: responsesEffort('none', 'minimal', 'low', 'medium', 'high', 'xhigh'),
  gpt52: responsesEffort('none', 'low', 'medium', 'high', 'xhigh'),
  codex: responsesEffort('minimal', 'low', 'medium', 'high', 'xhigh'),
} satisfies Record<string, ThinkingConfig>
