/** A list of skills that can be had, page by page. */

import type { OrFailed } from '#shared/answers.ts'
import type { MarketPage, MarketSkill } from '#shared/services/skills.ts'
import { explainFailure } from './explain-failure.ts'

export type MarketName = 'shared' | 'market'

export interface MarketList {
  query: string
  skills: MarketSkill[]
  total: number
  isLoading: boolean
  /** Why there is no list, or no more of it. */
  error: string | undefined
  /** There is no place to ask. */
  isUnset: boolean
  offline: MarketPage['offline']
}

export const EMPTY_LIST: MarketList = {
  query: '',
  skills: [],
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
      total: more ? list.total : 0,
      error: explainFailure(answer),
    }
  }
  const known = new Set(before.map(({ id }) => id))
  const added = answer.skills.filter(({ id }) => !known.has(id))
  const skills = [...before, ...added]
  // A page without anything new is the last one, whatever the total says.
  const total = added.length ? Math.max(answer.total, skills.length) : skills.length
  return {
    ...list,
    isLoading: false,
    isUnset: false,
    error: undefined,
    skills,
    total,
    offline: answer.offline,
  }
}
