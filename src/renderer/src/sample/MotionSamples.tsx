/*
 * Plays the entrance and exit of each motion preset, all switched by a single button. `LazyMotion`
 * around them supplies the DOM animation features.
 */
import { AnimatePresence, domAnimation, LazyMotion } from 'motion/react'
import { useState } from 'react'
import { FadeIn, PageTransition, PanelTransition, ScaleIn, SlideIn } from '../components/motion/presets.tsx'
import { Button } from '../components/ui/Button.tsx'
import { Row } from './Row.tsx'

/**
 * The shorthand keys serve as React key, row title and text in the box, so a preset added here
 * gets its row without further changes.
 */
const PRESETS = { FadeIn, SlideIn, ScaleIn, PageTransition, PanelTransition }

export function MotionSamples() {
  const [isShown, setShown] = useState(true)
  // `AnimatePresence` has to stay mounted while the child inside it comes and goes; if it were
  // removed as well, no exit could play. The outer box has the same height as the inner one, so
  // the rows below don't jump when the content leaves.
  return (
    <LazyMotion features={domAnimation}>
      <Button onClick={() => setShown(!isShown)}>{isShown ? 'Leave' : 'Enter'}</Button>
      {Object.entries(PRESETS).map(([name, Preset]) => (
        <Row key={name} title={name}>
          <div className="h-16">
            <AnimatePresence>
              {isShown && (
                <Preset>
                  <div className="h-16 w-60 rounded-md bg-accent-soft p-3">{name}</div>
                </Preset>
              )}
            </AnimatePresence>
          </div>
        </Row>
      ))}
    </LazyMotion>
  )
}
