/**
 * AGENTS.md as a link out of its working folder. Whoever has made the folder would choose by it which of the user's files
 * goes to the model's service, so agents read through it only once the user has said yes to the file that it leads to.
 */
import { create } from 'zustand'
import { useSettingsStore } from './settings-store.ts'

interface LinkPlace {
  path: string
  sshConnectionId?: string | undefined
}

interface OutwardLinks {
  /** Where each of them led when it was last read. */
  targets: Record<string, string>
}

const useOutwardLinks = create<OutwardLinks>()(() => ({ targets: {} }))

const nameLink = ({ path, sshConnectionId = '' }: LinkPlace) => `${sshConnectionId}:${path}`

/** Without a target it is no such link. */
export function noteOutwardLink(place: LinkPlace, target: string | undefined): void {
  const name = nameLink(place)
  const { targets } = useOutwardLinks.getState()
  if (targets[name] === target) return
  const { [name]: _before, ...others } = targets
  useOutwardLinks.setState({ targets: target === undefined ? others : { ...others, [name]: target } })
}

export const mayFollowLink = (place: LinkPlace, target: string): boolean =>
  useSettingsStore.getState().followedLinks[nameLink(place)] === target

/** Where a link leads that the user has not said yes to. */
export function useUnfollowedLink(place: LinkPlace): string | undefined {
  const target = useOutwardLinks(({ targets }) => targets[nameLink(place)])
  const followed = useSettingsStore(({ followedLinks }) => followedLinks[nameLink(place)])
  return target === followed ? undefined : target
}

export function followLink(place: LinkPlace, target: string): void {
  const { followedLinks, updateSettings } = useSettingsStore.getState()
  updateSettings({ followedLinks: { ...followedLinks, [nameLink(place)]: target } })
}
