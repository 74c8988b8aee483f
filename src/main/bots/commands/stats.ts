/*
 * Adds up the usage stored with a conversation's messages and words it for the chat. Messages
 * without usage are left out first; the rest give the sums, the count of answers and the range of
 * time. A record that cannot be parsed adds nothing to the sums, but its message still counts for
 * the answers and the range.
 */
import { listMessages } from '../../db/messages.ts'
import { showTime } from './status.ts'

/**
 * What the models have used, as the page stores it with each answer and each summary. A question holds the usage of its
 * answers that were replaced.
 */
interface Usage {
  inputTokens?: number
  outputTokens?: number
  cacheCreationTokens?: number
  cacheReadTokens?: number
  reasoningTokens?: number
  totalDurationMs?: number
  requestTimings?: unknown[]
}

export function describeStats(sessionId: string): string {
  try {
    const counted = listMessages(sessionId).filter(({ usage }) => usage !== null)
    // Relies on the messages coming oldest first. With a single counted message, both are the same
    // one.
    const [first, last] = [counted[0], counted.at(-1)]
    if (!first || !last) return '暂无 Token 用量数据。\nNo token usage data available.'

    const usages = counted.flatMap(({ usage }) => parseUsage(usage))
    // A field that is missing or no number counts as 0; otherwise one such record would turn the
    // whole sum into NaN.
    const sum = (name: Exclude<keyof Usage, 'requestTimings'>) =>
      usages.reduce((total, usage) => total + (Number(usage[name]) || 0), 0)
    const [input, output] = [sum('inputTokens'), sum('outputTokens')]
    const [hits, writes] = [sum('cacheReadTokens'), sum('cacheCreationTokens')]
    const [reasoning, duration] = [sum('reasoningTokens'), sum('totalDurationMs')]
    // A record without timings counts as one request: records with three timings, with none stored
    // and with an empty list give 3 + 1 + 0 = 4.
    const requests = usages.reduce((total, { requestTimings }) => total + (requestTimings?.length ?? 1), 0)
    return [
      '📈 Token 用量统计 / Usage Stats',
      '',
      `📊 总计: ${showCount(input + output)} tokens`,
      `  输入 (Input):  ${showCount(input)}`,
      `  输出 (Output): ${showCount(output)}`,
      ...(hits || writes ? ['', '💾 缓存:'] : []),
      ...(hits ? [`  缓存命中: ${showCount(hits)}`] : []),
      ...(writes ? [`  缓存写入: ${showCount(writes)}`] : []),
      ...(reasoning ? [`🧠 推理 (Reasoning): ${showCount(reasoning)}`] : []),
      '',
      `🔄 API 调用次数: ${requests}`,
      `💬 助手回复数: ${counted.filter(({ role }) => role === 'assistant').length}`,
      ...(duration ? [`⏱\uFE0F 总耗时: ${showDuration(duration / 1000)}`] : []),
      '',
      '📅 统计范围:',
      `  首次: ${showTime(first.created_at)}`,
      `  最近: ${showTime(last.created_at)}`,
    ].join('\n')
  } catch (error) {
    console.error('[PluginCommand] The usage of a conversation could not be read:', error)
    return '❌ 获取统计信息失败。\nFailed to get usage stats.'
  }
}

/**
 * The list of one or none lets flatMap drop what is not JSON. Object() turns a stored null into an
 * empty object, whose fields can be read without throwing.
 */
function parseUsage(text: string | null): Usage[] {
  try {
    return [Object(JSON.parse(text ?? ''))]
  } catch {
    return []
  }
}

/**
 * 999 stays 999, 1500 becomes 1.5k and 2500000 becomes 2.50M.
 */
function showCount(count: number): string {
  if (count < 1000) return String(count)
  return count < 1_000_000 ? `${(count / 1000).toFixed(1)}k` : `${(count / 1_000_000).toFixed(2)}M`
}

const showDuration = (seconds: number) =>
  seconds < 60 ? `${seconds.toFixed(1)}s` : `${(seconds / 60).toFixed(1)}min`
