/*
 * Lays out the row of controls beneath the message field and decides which of them appear. The
 * mode in the UI store hides web search, the composer tools and plan mode in "chat", while the
 * abilities of the answering model bring in the image and thinking controls. The two toggles read
 * and write the stores themselves; images, skills and the folder go back to the parent through
 * callbacks. Streaming is passed on as `disabled` to the toggles, tools and thinking control, but
 * not to the model switcher, image button or folder button.
 */
import { ClipboardList, Globe } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { composerTools } from '../../../features/composer-tools.ts'
import { withValue } from '../../../locales/combine.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { useChatBot } from '../../bots/use-chat-bot.ts'
import { nameOf } from '../../dialogs/local-paths.ts'
import { FolderSign } from '../../folder-dialog/FolderSign.tsx'
import { useMachineName } from '../../folder-dialog/use-machine-name.ts'
import type { WorkingFolder } from '../../folder-dialog/working-folder.ts'
import { ModelSwitcher } from '../../models/ModelSwitcher.tsx'
import { useAnsweringModel } from '../../models/use-answering-model.ts'
import { Toolbar } from '../../ui/Toolbar.tsx'
import { AttachButton } from './AttachButton.tsx'
import { ThinkingControl } from './ThinkingControl.tsx'
import { ToolButton } from './ToolButton.tsx'

interface ComposerToolbarProps {
  isStreaming: boolean
  workingFolder: WorkingFolder | undefined
  /**
   * Without it the folder button is left out, even if there is a working folder.
   */
  onSelectFolder: (() => void) | undefined
  onImages(files: File[]): void
  onSelectSkill(name: string): void
}

/**
 * Options for the next messages. Model, folder and plan mode belong to the conversation; web search and thinking hold for
 * all.
 */
export function ComposerToolbar({
  isStreaming,
  workingFolder,
  onSelectFolder,
  onImages,
  onSelectSkill,
}: ComposerToolbarProps) {
  const { t } = useTranslation('chat')
  const usesTools = useUIStore((state) => state.mode !== 'chat')
  // May be undefined: then neither the image button nor the thinking control is shown.
  const { model } = useAnsweringModel()
  return (
    <Toolbar label={t('composer.options')}>
      <ModelSwitcher />
      {usesTools && <WebSearchToggle disabled={isStreaming} />}
      {usesTools &&
        composerTools.map(({ id, component: Tool }) => (
          <Tool key={id} disabled={isStreaming} onSelectSkill={onSelectSkill} />
        ))}
      {usesTools && <PlanModeToggle disabled={isStreaming} />}
      {model?.supportsVision && <AttachButton onImages={onImages} />}
      {model?.supportsThinking && <ThinkingControl config={model.thinkingConfig} disabled={isStreaming} />}
      {onSelectFolder && <FolderButton folder={workingFolder} onClick={onSelectFolder} />}
    </Toolbar>
  )
}

/**
 * A click writes the opposite of the value last rendered to the settings store. The button itself
 * changes only when the new value comes back through the selector.
 */
function WebSearchToggle({ disabled }: { disabled: boolean }) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const isOn = useSettingsStore((state) => state.webSearchEnabled)
  return (
    <ToolButton
      hint={t(isOn ? 'disableWebSearch' : 'enableWebSearch')}
      icon={<Globe aria-hidden />}
      aria-label={t('webSearch')}
      aria-pressed={isOn}
      className="composer-worded"
      disabled={disabled}
      onClick={() => useSettingsStore.getState().updateSettings({ webSearchEnabled: !isOn })}
    >
      {t('webSearch')}
    </ToolButton>
  )
}

function PlanModeToggle({ disabled }: { disabled: boolean }) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const isOn = useUIStore((state) => state.planMode)
  // Taken without subscribing, and passed on detached from the store, so these actions must not
  // rely on `this`.
  const { enterPlanMode, exitPlanMode } = useUIStore.getState()
  return (
    <ToolButton
      hint={t(isOn ? 'exitPlanMode' : 'enterPlanMode')}
      icon={<ClipboardList aria-hidden />}
      aria-label={t('plan')}
      aria-pressed={isOn}
      disabled={disabled}
      onClick={isOn ? exitPlanMode : enterPlanMode}
    >
      {isOn && t('plan')}
    </ToolButton>
  )
}

/**
 * If the machine is called "build" and the folder's path is /srv/site with the name "site", the
 * button reads "build: site", while the hint holds "build: /srv/site".
 */
function FolderButton({ folder, onClick }: { folder: WorkingFolder | undefined; onClick(): void }) {
  const { t } = useTranslation('chat', { keyPrefix: 'input' })
  const machine = useMachineName(folder?.sshConnectionId)
  // A bot's folder is named by the bot's id, so the bot's name shows instead.
  const bot = useChatBot()
  // Undefined without a folder. If the name is empty, the label falls back to the whole path.
  const name = folder && nameOf(folder.path)
  const on = machine ? `${machine}: ` : ''
  // Also serves as the accessible name, so screen readers get the full path where the button shows
  // only the short name.
  const hint = folder ? withValue(t('selectFolder'), on + folder.path) : t('selectFolder')
  return (
    <ToolButton
      hint={hint}
      icon={<FolderSign sshConnectionId={folder?.sshConnectionId} />}
      aria-label={hint}
      className="composer-folder"
      onClick={onClick}
    >
      {folder && on + (bot && name === bot.id ? bot.name : name || folder.path)}
    </ToolButton>
  )
}
