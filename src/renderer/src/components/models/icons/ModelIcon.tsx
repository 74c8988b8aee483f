/*
 * Turns what is known of a model into a small square mark: findMaker picks the maker, drawMaker
 * gives a path or a letter, and Bot fills in when no maker is found. ProviderIcon goes the same
 * way with the provider's id alone.
 */
import { Bot } from 'lucide-react'
import { classNames } from '../../ui/class-names.ts'
import { drawMaker, findMaker, type ModelIdentity } from './model-icon.ts'
import './model-icon.css'

export interface ModelIconProps extends ModelIdentity {
  /** In pixels. */
  size?: number
  /**
   * Replaces the default colour class instead of joining it.
   */
  className?: string
}

/** The mark of a model's maker, in one colour, so that no vendor shouts; a bot when nothing is known. */
export function ModelIcon({ size = 16, className, ...identity }: ModelIconProps) {
  const maker = findMaker(identity)
  const mark = maker && drawMaker(maker)
  // At size 16 a path is drawn 14 pixels wide, and a letter gets a font size of 10.
  return (
    <span
      aria-hidden
      className={classNames('model-icon', className ?? 'text-ink-soft')}
      style={{ width: size, height: size, fontSize: Math.round(size * 0.65) }}
    >
      {!mark && <Bot size={size} />}
      {mark && 'path' in mark && (
        <svg
          viewBox="0 0 24 24"
          width={size * 0.875}
          height={size * 0.875}
          fill="currentColor"
          aria-hidden="true"
        >
          <path d={mark.path} />
        </svg>
      )}
      {mark && 'letter' in mark && <b>{mark.letter}</b>}
    </span>
  )
}

export function ProviderIcon({
  builtinId,
  size = 20,
  className,
}: {
  builtinId?: string | undefined
  size?: number
  className?: string
}) {
  // An empty class is left out, so the default colour stays.
  return <ModelIcon providerBuiltinId={builtinId} size={size} {...(className && { className })} />
}
