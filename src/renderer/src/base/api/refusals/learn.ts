import { refuseFields } from './fields.ts'
import { refuseLimit } from './limits.ts'
import { refusePictures } from './pictures.ts'
import type { Lesson, Refusals, RefusedRequest } from './refusals.ts'
import { refuseThoughts, suspectThoughts } from './thoughts.ts'
import { refuseTools } from './tools.ts'
import { learnTurns } from './turns.ts'

/** The most exact first: a sentence about a thought's signature also names the field that switches thinking on. */
const TEACHERS = [
  refuseTools,
  refuseLimit,
  learnTurns,
  refuseThoughts,
  refuseFields,
  suspectThoughts,
  refusePictures,
]

export function learnFrom(refused: RefusedRequest, refusals: Refusals): Lesson {
  for (const teach of TEACHERS) {
    const lesson = teach(refused, refusals)
    if (lesson) return lesson
  }
  return false
}
