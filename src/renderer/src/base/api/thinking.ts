import type { ProviderConfig, ThinkingConfig } from './provider.ts'
import type { JsonObject } from './wire-json.ts'

/** The user may have chosen an effort that only another model knows; this one's server would refuse it. */
export function effortFor(config: ThinkingConfig | undefined, chosen: string): string {
  const levels = config?.reasoningEffortLevels
  if (!levels?.length || levels.includes(chosen)) return chosen
  return config?.defaultReasoningEffort ?? levels[0] ?? chosen
}

/** Switches thinking on or off in a request, with the fields that its model has for that. Undefined when it is off. */
export function applyThinking(
  body: JsonObject,
  { thinkingEnabled, thinkingConfig }: ProviderConfig,
): ThinkingConfig | undefined {
  if (!thinkingEnabled) {
    Object.assign(body, thinkingConfig?.disabledBodyParams)
    return undefined
  }
  Object.assign(body, thinkingConfig?.bodyParams)
  if (thinkingConfig?.forceTemperature !== undefined) body.temperature = thinkingConfig.forceTemperature
  return thinkingConfig
}
