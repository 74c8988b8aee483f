import type { ComponentType } from 'react'
import { McpServersButton } from '../components/chat/composer/McpServersButton.tsx'

export interface ComposerToolProps {
  /** While the agent works. */
  disabled: boolean
  /** The next message asks for this skill. */
  onSelectSkill(name: string): void
}

interface ComposerTool {
  id: 'skills' | 'plugins' | 'mcp'
  component: ComponentType<ComposerToolProps>
}

/** What features add to the composer's toolbar, in this order, wherever agents have tools. */
export const composerTools: ComposerTool[] = [{ id: 'mcp', component: McpServersButton }]
