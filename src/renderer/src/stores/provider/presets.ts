import { anthropicPreset } from './presets/anthropic.ts'
import { baiduCodingPreset, baiduPreset } from './presets/baidu.ts'
import { bigmodelCodingPreset, bigmodelPreset } from './presets/bigmodel.ts'
import { codexOAuthPreset } from './presets/codex-oauth.ts'
import { deepseekPreset } from './presets/deepseek.ts'
import { giteeAiPreset } from './presets/gitee-ai.ts'
import { googlePreset } from './presets/google.ts'
import { minimaxCodingPreset, minimaxPreset } from './presets/minimax.ts'
import { moonshotCodingPreset, moonshotPreset } from './presets/moonshot.ts'
import { ollamaPreset } from './presets/ollama.ts'
import { ombrelAiPreset } from './presets/ombrel-ai.ts'
import { azureOpenaiPreset, openaiPreset } from './presets/openai.ts'
import { openrouterPreset } from './presets/openrouter.ts'
import type { ProviderPreset } from './presets/preset.ts'
import { qwenCodingPreset, qwenPreset } from './presets/qwen.ts'
import { siliconflowPreset } from './presets/siliconflow.ts'
import { xiaomiPreset } from './presets/xiaomi.ts'

/** In the order in which a new user sees them. */
export const builtinProviderPresets: readonly ProviderPreset[] = [
  ombrelAiPreset,
  openaiPreset,
  anthropicPreset,
  googlePreset,
  deepseekPreset,
  openrouterPreset,
  ollamaPreset,
  azureOpenaiPreset,
  moonshotCodingPreset,
  moonshotPreset,
  qwenCodingPreset,
  qwenPreset,
  baiduCodingPreset,
  baiduPreset,
  minimaxCodingPreset,
  minimaxPreset,
  siliconflowPreset,
  giteeAiPreset,
  codexOAuthPreset,
  xiaomiPreset,
  bigmodelCodingPreset,
  bigmodelPreset,
]

export const findPreset = (builtinId: string | undefined) =>
  builtinProviderPresets.find((preset) => preset.builtinId === builtinId)
