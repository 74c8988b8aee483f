/**
 * How things come and go. Each preset is one animated box that passes everything else on to it; inside an
 * `AnimatePresence` it stays on screen until it has left.
 */
import { usePresenceData } from 'motion/react'
import * as motion from 'motion/react-m'
import type { ComponentProps, ReactNode } from 'react'

const ease = { out: [0.22, 1, 0.36, 1] } as const
const spring = { smooth: { type: 'spring', stiffness: 300, damping: 30, mass: 0.8 } } as const

const BOXES = {
  div: motion.div,
  section: motion.section,
  aside: motion.aside,
  header: motion.header,
  footer: motion.footer,
  li: motion.li,
}

type BoxProps = Omit<ComponentProps<typeof motion.div>, 'children'> & { children?: ReactNode }

interface PresetProps extends BoxProps {
  as?: keyof typeof BOXES
  /** In seconds, like all times here. */
  delay?: number
}

function Box({ as = 'div', ...rest }: PresetProps) {
  // All boxes take the same properties as a `div`.
  const Kind = BOXES[as] as typeof motion.div
  return <Kind {...rest} />
}

export function FadeIn({ duration = 0.2, delay = 0, ...rest }: PresetProps & { duration?: number }) {
  return (
    <Box
      initial={{ opacity: 0 }}
      animate={{ opacity: 1 }}
      exit={{ opacity: 0 }}
      transition={{ duration, delay, ease: ease.out }}
      {...rest}
    />
  )
}

export interface SlideInProps extends PresetProps {
  /** Where the box moves to, coming from the opposite side. */
  direction?: 'up' | 'down' | 'left' | 'right'
  /** How far, in pixels. */
  offset?: number
}

export function SlideIn({ direction = 'up', offset = 10, delay = 0, ...rest }: SlideInProps) {
  const axis = direction === 'up' || direction === 'down' ? 'y' : 'x'
  const away = { opacity: 0, [axis]: direction === 'up' || direction === 'left' ? offset : -offset }
  return (
    <Box
      initial={away}
      animate={{ opacity: 1, [axis]: 0 }}
      exit={away}
      transition={{ type: 'spring', stiffness: 400, damping: 30, delay }}
      {...rest}
    />
  )
}

export function ScaleIn({ delay = 0, ...rest }: PresetProps) {
  const away = { opacity: 0, scale: 0.95 }
  return (
    <Box
      initial={away}
      animate={{ opacity: 1, scale: 1 }}
      exit={away}
      transition={{ ...spring.smooth, delay }}
      {...rest}
    />
  )
}

/**
 * Changes pages that fill their container: the old one leaves upwards before the new one comes from below. The animation
 * leaves no `filter` style behind, not even one without effect: without a graphics card it would make each later frame of
 * the whole page cost ten times more.
 */
export function PageTransition({ style, ...rest }: BoxProps) {
  return (
    <motion.div
      initial={{ opacity: 0, y: 20, filter: 'blur(5px)' }}
      animate={{ opacity: 1, y: 0, filter: 'blur(0px)', transitionEnd: { filter: 'none' } }}
      exit={{ opacity: 0, y: -20, filter: 'blur(5px)' }}
      transition={{ type: 'spring', stiffness: 260, damping: 20, mass: 0.8 }}
      style={{ width: '100%', height: '100%', ...style }}
      {...rest}
    />
  )
}

export interface PanelTransitionProps extends PresetProps {
  side?: 'left' | 'right'
  /** Shows and hides the panel without an animation. */
  disabled?: boolean
}

/**
 * A side panel that slides open and shut. Its content keeps its width, so that no line breaks move. `useComesWith` tells the
 * `AnimatePresence` around it when all panels come and go at once.
 */
export function PanelTransition({
  side = 'right',
  disabled: isDisabled = false,
  delay = 0,
  style,
  children,
  ...rest
}: PanelTransitionProps) {
  const disabled = usePresenceData() === true || isDisabled
  const away = { width: 0, opacity: 0, x: side === 'right' ? 20 : -20 }
  const moving = { type: 'spring', stiffness: 350, damping: 30, delay } as const
  return (
    <Box
      initial={disabled ? false : away}
      animate={{ width: 'auto', opacity: 1, x: 0 }}
      exit={disabled ? undefined : away}
      transition={disabled ? { duration: 0 } : { ...moving, opacity: { duration: 0.2, delay } }}
      style={{ overflow: 'hidden', flexShrink: 0, ...style }}
      {...rest}
    >
      <div style={{ width: 'max-content', height: '100%' }}>{children}</div>
    </Box>
  )
}
