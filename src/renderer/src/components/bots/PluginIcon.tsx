import { Puzzle } from 'lucide-react'
import { usePluginStore } from '../../stores/bot-store.ts'
import { classNames } from '../ui/class-names.ts'
import { platformMarks } from './platform-marks.ts'
import './plugin-icon.css'

const LETTERS: Record<string, string> = { feishu: '飞', dingtalk: '钉', wecom: '企' }

interface PluginIconProps {
  /** That of the platform's descriptor. */
  icon: string | undefined
  /** In pixels. */
  size?: number
  className?: string
}

/** The mark of a bot's platform, in one colour. */
export function PluginIcon({ icon = '', size = 16, className }: PluginIconProps) {
  const path = platformMarks[icon]
  const letter = LETTERS[icon]
  return (
    <span
      aria-hidden
      className={classNames('plugin-icon', className)}
      data-plain={!path && !letter ? '' : undefined}
      style={{ width: size, height: size, fontSize: Math.round(size * 0.62) }}
    >
      {path && (
        <svg viewBox="0 0 24 24" width={size * 0.66} fill="currentColor" aria-hidden="true">
          <path d={path} />
        </svg>
      )}
      {letter ?? (path ? null : <Puzzle size={size} />)}
    </span>
  )
}

/** Of the bot with this id. */
export function BotIcon({ id, ...props }: { id: string | undefined } & Omit<PluginIconProps, 'icon'>) {
  const icon = usePluginStore(({ plugins, providers }) => {
    const type = plugins.find((plugin) => plugin.id === id)?.type
    return providers.find((provider) => provider.type === type)?.icon
  })
  return <PluginIcon icon={icon} {...props} />
}
