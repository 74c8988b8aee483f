import { toast } from 'sonner'
import type { ProviderConfig, StreamEvent } from '../../base/api/provider.ts'
import { texts } from '../../locales/texts.ts'
import { labelTool } from '../../stores/mcp/tool-label.ts'
import { useMcpStore } from '../../stores/mcp-store.ts'
import { nameService } from './explain-failure.ts'

/** Tells the user that the model did not get something that he has given, before he relies on the answer. */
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
