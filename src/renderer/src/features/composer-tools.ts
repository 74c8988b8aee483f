import type { ComponentType } from 'react'
import type { ComposerToolProps } from '../components/chat/composer/composer-tool-props.ts'
import { SkillsMenu } from '../components/chat/composer/SkillsMenu.tsx'

interface ComposerTool {
  id: 'skills'
  component: ComponentType<ComposerToolProps>
}

/** What features add to the composer's toolbar, in this order, wherever agents have tools. */
export const composerTools: ComposerTool[] = [{ id: 'skills', component: SkillsMenu }]
