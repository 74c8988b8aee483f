/**
 * AGENTS.md files that are links out of their working folder. With such a link, whoever made the folder could choose which
 * of the user's files goes to the model's service, so agents read through it only once the user has allowed the file that it
 * leads to.
 */
import { create } from 'zustand'
import { useSettingsStore } from './settings-store.ts'

interface LinkPlace {
  path: string
  sshConnectionId?: string | undefined
}

interface OutwardLinks {
  /** Where each link led when it was last read. */
  targets: Record<string, string>
}

const useOutwardLinks = create<OutwardLinks>()(() => ({ targets: {} }))

const nameLink = ({ path, sshConnectionId = '' }: LinkPlace) => `${sshConnectionId}:${path}`

/** `target` is undefined when the file is no link out of its folder. */
export function noteOutwardLink(place: LinkPlace, target: string | undefined): void {
  const name = nameLink(place)
  const { targets } = useOutwardLinks.getState()
  if (targets[name] === target) return
  const { [name]: _before, ...others } = targets
  useOutwardLinks.setState({ targets: target === undefined ? others : { ...others, [name]: target } })
}

export const mayFollowLink = (place: LinkPlace, target: string): boolean =>
  useSettingsStore.getState().followedLinks[nameLink(place)] === target

/** Where the link leads, if the user has not allowed agents to read that file. */
export function useUnfollowedLink(place: LinkPlace): string | undefined {
  const target = useOutwardLinks(({ targets }) => targets[nameLink(place)])
  const followed = useSettingsStore(({ followedLinks }) => followedLinks[nameLink(place)])
  return target === followed ? undefined : target
}

export function followLink(place: LinkPlace, target: string): void {
  const { followedLinks, updateSettings } = useSettingsStore.getState()
  updateSettings({ followedLinks: { ...followedLinks, [nameLink(place)]: target } })
}
