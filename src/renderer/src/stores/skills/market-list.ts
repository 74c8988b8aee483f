/** A list of skills that can be had, page by page. */

import type { OrFailed } from '#shared/answers.ts'
import type { MarketPage, MarketSkill } from '#shared/services/skills.ts'
import { explainSkillFailure } from './explain-skill-failure.ts'

export type MarketName = 'shared' | 'market'

export interface MarketList {
  query: string
  skills: MarketSkill[]
  /** Where the next page begins. `skills` may be shorter than that, since two pages can name the same skill. */
  next: number
  total: number
  isLoading: boolean
  /** Why there is no list, or no more of it. */
  error: string | undefined
  /** No server is set that could be asked. */
  isUnset: boolean
  offline: MarketPage['offline']
}

export const EMPTY_LIST: MarketList = {
  query: '',
  skills: [],
  next: 0,
  total: 0,
  isLoading: false,
  error: undefined,
  isUnset: false,
  offline: undefined,
}

export function addPage(list: MarketList, answer: OrFailed<MarketPage>, more: boolean): MarketList {
  const before = more ? list.skills : []
  if (answer.error !== undefined) {
    const isUnset = answer.code === 'NO_SERVER'
    // What is there stays, beside the reason why there is no more of it.
    return {
      ...list,
      isLoading: false,
      isUnset,
      skills: before,
      next: more ? list.next : 0,
      total: more ? list.total : 0,
      error: explainSkillFailure(answer),
    }
  }
  const skills = [...new Map([...before, ...answer.skills].map((skill) => [skill.id, skill])).values()]
  const next = (more ? list.next : 0) + answer.skills.length
  // An empty page is the last one, whatever the total says.
  const isLast = !answer.skills.length || next >= answer.total
  return {
    ...list,
    isLoading: false,
    isUnset: false,
    error: undefined,
    skills,
    next,
    total: isLast ? skills.length : Math.max(answer.total, skills.length + 1),
    offline: answer.offline,
  }
}
