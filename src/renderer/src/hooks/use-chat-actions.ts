/** The components' door to what the user does in a conversation. Runs outlive the view that started them. */
import { editAndResend, retryLastMessage } from '../lib/agent/answer-again.ts'
import { manualCompressContext } from '../lib/agent/compression/manual-compression.ts'
import { readMemoryAhead } from '../lib/agent/prompt/session-memory.ts'
import { stopStreaming } from '../lib/agent/run-control.ts'
import { sendMessage } from '../lib/agent/send-message.ts'

const chatActions = {
  readMemoryAhead,
  sendMessage,
  stopStreaming,
  retryLastMessage,
  editAndResend,
  manualCompressContext,
}

export const useChatActions = () => chatActions
