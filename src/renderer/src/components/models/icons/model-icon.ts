/** Which maker's mark a model and a provider have. */
import { marks } from './marks.ts'

/** Those without a mark in `marks` show the first letter of their name. */
const NAMES = {
  openai: 'OpenAI',
  zhipu: '智谱',
  grok: 'Grok',
  stepfun: 'StepFun',
  doubao: '豆包',
  siliconcloud: '硅基流动',
  azure: 'Azure',
  ombrel: 'Ombrel',
}

export type Maker = keyof typeof marks | keyof typeof NAMES

const MODEL_ICONS: Record<string, Maker> = {
  openai: 'openai',
  claude: 'claude',
  anthropic: 'anthropic',
  gemini: 'gemini',
  deepseek: 'deepseek',
  qwen: 'qwen',
  chatglm: 'zhipu',
  glm: 'zhipu',
  bigmodel: 'zhipu',
  minimax: 'minimax',
  kimi: 'kimi',
  moonshot: 'moonshot',
  grok: 'grok',
  meta: 'meta',
  llama: 'meta',
  mistral: 'mistral',
  baidu: 'baidu',
  ernie: 'baidu',
  hunyuan: 'hunyuan',
  nvidia: 'nvidia',
  nemotron: 'nvidia',
  mimo: 'xiaomi',
  xiaomi: 'xiaomi',
  stepfun: 'stepfun',
  step: 'stepfun',
  doubao: 'doubao',
  ollama: 'ollama',
  siliconcloud: 'siliconcloud',
}

const PROVIDER_ICONS: Record<string, Maker> = {
  openai: 'openai',
  'codex-oauth': 'openai',
  anthropic: 'anthropic',
  google: 'gemini',
  deepseek: 'deepseek',
  qwen: 'qwen',
  'qwen-coding': 'qwen',
  bigmodel: 'zhipu',
  'bigmodel-coding': 'zhipu',
  minimax: 'minimax',
  'minimax-coding': 'minimax',
  moonshot: 'moonshot',
  'moonshot-coding': 'moonshot',
  baidu: 'baidu',
  'baidu-coding': 'baidu',
  xiaomi: 'xiaomi',
  ollama: 'ollama',
  siliconflow: 'siliconcloud',
  openrouter: 'openrouter',
  'azure-openai': 'azure',
  'gitee-ai': 'gitee',
  'ombrel-ai': 'ombrel',
}

/** Names of models and their makers. The first pattern that matches decides, since a model may be named after two makers. */
const PATTERNS: [RegExp, string][] = [
  [/\bgpt[-.]|^o[34]|\bo[34]-/, 'openai'],
  [/\bclaude/, 'claude'],
  [/\bgemini/, 'gemini'],
  [/\bdeepseek/, 'deepseek'],
  [/\bqwen/, 'qwen'],
  [/\bglm|\bzhipu/, 'chatglm'],
  [/\bmimo/, 'mimo'],
  [/\bminimax/, 'minimax'],
  [/\bkimi/, 'kimi'],
  [/\bmoonshot/, 'moonshot'],
  [/\bgrok/, 'grok'],
  [/\bllama|\bmeta[-/]/, 'meta'],
  [/\bmistral|\bdevstral/, 'mistral'],
  [/\bernie/, 'ernie'],
  [/\bhunyuan/, 'hunyuan'],
  [/\bnemotron|\bnvidia/, 'nvidia'],
  [/\bstep[0-9]|\bstepfun/, 'stepfun'],
  [/\bdoubao/, 'doubao'],
]

export function detectModelIconKey(modelId: string): string | undefined {
  const id = modelId.toLowerCase()
  return PATTERNS.find(([pattern]) => pattern.test(id))?.[1]
}

export interface ModelIdentity {
  /** The icon that the model's own record names. */
  icon?: string | undefined
  modelId?: string | undefined
  providerBuiltinId?: string | undefined
}

export function findMaker({ icon, modelId, providerBuiltinId }: ModelIdentity): Maker | undefined {
  return (
    find(MODEL_ICONS, icon) ??
    find(MODEL_ICONS, modelId && detectModelIconKey(modelId)) ??
    find(PROVIDER_ICONS, providerBuiltinId)
  )
}

const find = (icons: Record<string, Maker>, key = '') => (Object.hasOwn(icons, key) ? icons[key] : undefined)

/** The outline of the mark, or the letter that stands for it. */
export function drawMaker(maker: Maker): { path: string } | { letter: string } {
  return maker in marks
    ? { path: marks[maker as keyof typeof marks] }
    : { letter: NAMES[maker as keyof typeof NAMES].slice(0, 1) }
}
