import { type KeyboardEvent, type PointerEvent, useRef } from 'react'

export interface ResizeHandleProps {
  /** Names what it resizes. */
  label: string
  /** The size in pixels of the pane beside it. */
  value: number
  min: number
  max: number
  onValueChange(value: number): void
  /** Where the pane lies, seen from the handle. */
  pane: 'left' | 'right' | 'top' | 'bottom'
  /** A double click sets this size again. */
  defaultValue?: number
}

/** Stands between two areas and changes the size of one, by pointer or arrow keys. */
export function ResizeHandle({
  label,
  value,
  min,
  max,
  onValueChange,
  pane,
  defaultValue,
}: ResizeHandleProps) {
  const start = useRef<{ position: number; value: number }>(undefined)
  const isUpright = pane === 'left' || pane === 'right'
  const direction = pane === 'left' || pane === 'top' ? 1 : -1
  const positionOf = (event: PointerEvent) => (isUpright ? event.clientX : event.clientY)
  const change = (next: number) => onValueChange(Math.round(Math.min(max, Math.max(min, next))))

  const keyDown = (event: KeyboardEvent) => {
    const [less, more] = isUpright ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown']
    const step = (event.shiftKey ? 64 : 16) * direction
    if (event.key === less) change(value - step)
    else if (event.key === more) change(value + step)
    else if (event.key === 'Home') change(min)
    else if (event.key === 'End') change(max)
    else return
    event.preventDefault()
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot take the focus
    <div
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation={isUpright ? 'vertical' : 'horizontal'}
      aria-valuenow={value}
      aria-valuemin={min}
      aria-valuemax={max}
      className="ui-resize-handle"
      onKeyDown={keyDown}
      onDoubleClick={() => defaultValue !== undefined && change(defaultValue)}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId)
        start.current = { position: positionOf(event), value }
      }}
      onPointerMove={(event) => {
        if (start.current)
          change(start.current.value + (positionOf(event) - start.current.position) * direction)
      }}
      onLostPointerCapture={() => {
        start.current = undefined
      }}
    />
  )
}
