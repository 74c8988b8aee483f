/** The components' door to what the user does in a conversation. Runs outlive the view that started them. */
import { editAndResend, retryLastMessage } from '../lib/agent/answer-again.ts'
import { manualCompressContext } from '../lib/agent/compression/manual-compression.ts'
import { readPlaceAhead } from '../lib/agent/prompt/working-place.ts'
import { stopStreaming } from '../lib/agent/run-control.ts'
import { sendMessage } from '../lib/agent/send-message.ts'

const chatActions = {
  readPlaceAhead,
  sendMessage,
  stopStreaming,
  retryLastMessage,
  editAndResend,
  manualCompressContext,
}

export const useChatActions = () => chatActions
