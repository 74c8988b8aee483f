import { formatTokens } from '../../../lib/api/usage.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { Tooltip } from '../../ui/Tooltip.tsx'

const SIZE = 26
const LINE = 2.5
const RADIUS = (SIZE - LINE) / 2
const CIRCUMFERENCE = 2 * Math.PI * RADIUS

/** How full the model's context was at the last request. */
export function ContextRing({ sessionId }: { sessionId: string }) {
  const limit = useProviderStore((state) => state.getActiveModelConfig()?.contextLength ?? 0)
  const used = useChatStore((state) => {
    const usage = state.getSessionMessages(sessionId).findLast((message) => message.usage)?.usage
    return usage ? (usage.contextTokens ?? usage.inputTokens ?? 0) : 0
  })
  if (!(limit > 0 && used > 0)) return null

  const share = Math.min(100, (used / limit) * 100)
  const tone = share > 80 ? 'danger' : share > 50 ? 'warning' : 'success'
  const lines = [
    'Context Window',
    `${formatTokens(used)} / ${formatTokens(limit)} (${share.toFixed(1)}%)`,
    `${formatTokens(Math.max(0, limit - used))} remaining`,
  ]
  const circle = { cx: SIZE / 2, cy: SIZE / 2, r: RADIUS, strokeWidth: LINE }
  return (
    <Tooltip content={<span className="whitespace-pre-line">{lines.join('\n')}</span>}>
      <span
        className="context-ring"
        data-tone={tone}
        role="img"
        aria-label={lines.join(', ')}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard, too, asks for the figures
        tabIndex={0}
      >
        <svg viewBox={`0 0 ${SIZE} ${SIZE}`} aria-hidden="true">
          <circle {...circle} />
          <circle
            {...circle}
            strokeDasharray={CIRCUMFERENCE}
            strokeDashoffset={CIRCUMFERENCE * (1 - share / 100)}
          />
        </svg>
        <span aria-hidden>{Math.round(share)}%</span>
      </span>
    </Tooltip>
  )
}
