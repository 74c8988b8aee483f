import type { ComponentType } from 'react'
import type { ComposerToolProps } from '../components/chat/composer/composer-tool-props.ts'
import { McpServersButton } from '../components/chat/composer/McpServersButton.tsx'

interface ComposerTool {
  id: 'skills' | 'plugins' | 'mcp'
  component: ComponentType<ComposerToolProps>
}

/** What features add to the composer's toolbar, in this order, wherever agents have tools. */
export const composerTools: ComposerTool[] = [{ id: 'mcp', component: McpServersButton }]
