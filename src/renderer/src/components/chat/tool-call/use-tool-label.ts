import { labelTool } from '../../../stores/mcp/tool-label.ts'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { showHidden } from '../approval/show-hidden.ts'

/** A server's tool is shown under names that others have chosen. */
export const useToolLabel = (name: string): string =>
  showHidden(useMcpStore(({ servers }) => labelTool(name, servers)))
