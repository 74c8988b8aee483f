import { labelTool } from '../../../stores/mcp/tool-label.ts'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { showHidden } from '../approval/show-hidden.ts'

/** Shows hidden characters, since the names of an MCP server and its tools are chosen by others. */
export const useToolLabel = (name: string): string =>
  showHidden(useMcpStore(({ servers }) => labelTool(name, servers)))
