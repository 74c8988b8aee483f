import { resolveToolPath } from '../../../lib/tools/tool-paths.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { previewFile } from '../../../stores/ui/preview.ts'
import type { FileName } from '../../preview/file-name.ts'

/** Where a path leads that the agent has named: it may begin at the folder of the conversation. */
export function useArtifactFile(path: string): FileName {
  const workingFolder = useChatStore((state) => state.getActiveSession()?.workingFolder)
  const sshConnectionId = useChatStore((state) => state.getActiveSession()?.sshConnectionId) || undefined
  return { filePath: resolveToolPath(path, { workingFolder, sshConnectionId }), sshConnectionId }
}

/** Whether the file has a viewer of its own, besides the one for any text. */
export const hasViewer = (path: string) => previewFile(path).viewerType !== 'fallback'
