import { Puzzle } from 'lucide-react'
import type { PluginPlatform } from '#shared/services/bots.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { classNames } from '../ui/class-names.ts'
import { platformMarks } from './platform-marks.ts'
import './plugin-icon.css'

interface PluginIconProps {
  /** The `icon` of the platform's descriptor. */
  icon: PluginPlatform | undefined
  /** In pixels. */
  size?: number
  className?: string
}

/** The mark of a bot's platform, in one colour. */
export function PluginIcon({ icon, size = 16, className }: PluginIconProps) {
  const mark = icon && platformMarks[icon]
  return (
    <span
      aria-hidden
      className={classNames('plugin-icon', className)}
      data-plain={!mark ? '' : undefined}
      style={{ width: size, height: size, fontSize: Math.round(size * 0.62) }}
    >
      {mark && mark.length > 1 ? (
        <svg viewBox="0 0 24 24" width={size * 0.66} fill="currentColor" aria-hidden="true">
          <path d={mark} />
        </svg>
      ) : (
        (mark ?? <Puzzle size={size} />)
      )}
    </span>
  )
}

/** The mark of the platform that the bot with this id is on. */
export function BotIcon({ id, ...props }: { id: string | undefined } & Omit<PluginIconProps, 'icon'>) {
  const icon = usePluginStore(({ plugins, providers }) => {
    const type = plugins.find((plugin) => plugin.id === id)?.type
    return providers.find((provider) => provider.type === type)?.icon
  })
  return <PluginIcon icon={icon} {...props} />
}
