import { toast } from 'sonner'
import type { ProviderConfig, StreamEvent } from '../../base/api/provider.ts'
import { texts } from '../../locales/texts.ts'
import { labelTool } from '../../stores/mcp/tool-label.ts'
import { useMcpStore } from '../../stores/mcp-store.ts'
import { nameService } from './explain-failure.ts'

/** The answer comes without something that the user has given, and he should know before he relies on it. */
export function tellLeftOut(
  { what, names = [] }: Extract<StreamEvent, { type: 'left_out' }>,
  config: ProviderConfig,
): void {
  const { servers } = useMcpStore.getState()
  const values = {
    ns: 'notices',
    service: nameService(config),
    model: config.model,
    names: names.map((name) => labelTool(name, servers)).join(', '),
  } as const
  toast.warning(texts.t(`leftOut.${what}`, values), {
    description: texts.t(`leftOut.${what}Description`, values),
    duration: 30_000,
  })
}
