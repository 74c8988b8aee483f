/*
 * Lists places to jump to as buttons and marks the one that is the current folder. The home and
 * desktop folders are looked up together with the drives when the list appears, but are drawn
 * without waiting for them. A click only reports the path; the caller does the opening.
 */
import { HardDrive, House, Monitor } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ipcClient } from '../../base/ipc/ipc-client.ts'

interface Place {
  kind: 'home' | 'desktop' | 'computer'
  path: string
}

const ICONS: Record<Place['kind'], ReactNode> = {
  home: <House />,
  desktop: <Monitor />,
  computer: <HardDrive />,
}

/** Shortcuts to the folders where people look first, such as the desktop, and to the drives. */
export function PlaceList({ current, onGo }: { current: string | undefined; onGo(path: string): void }) {
  const { t } = useTranslation('dialogs')
  const [places, setPlaces] = useState<Place[]>([])
  useEffect(() => {
    // Windows takes a second to name its drives.
    const drives = ipcClient.invoke('FsService.listDrives')
    void findPlaces().then(async (own) => {
      // Shown at once; the drives are added when their answer, asked for above, has come.
      setPlaces(own)
      setPlaces([...own, ...(await drives).map((path): Place => ({ kind: 'computer', path }))])
    })
  }, [])
  // A drive is labelled with its path less the last character, so `C:\` reads `C:`. The path `/`
  // has nothing to spare and takes a translated name, like home and desktop.
  return (
    <nav aria-label={t('file.places')} className="ui-places">
      {places.map(({ kind, path }) => (
        <button
          key={`${kind} ${path}`}
          type="button"
          title={path}
          aria-current={path === current ? 'location' : undefined}
          onClick={() => onGo(path)}
        >
          {ICONS[kind]}
          <span className="truncate">
            {kind === 'computer' && path !== '/' ? path.slice(0, -1) : t(`file.${kind}`)}
          </span>
        </button>
      ))}
    </nav>
  )
}

/**
 * Asks for both folders at the same time and puts home first.
 */
async function findPlaces(): Promise<Place[]> {
  const [home, desktop] = await Promise.all([
    ipcClient.invoke('AppInfo.getHomeDir'),
    ipcClient.invoke('FsService.listDesktopDirectories'),
  ])
  return [
    { kind: 'home', path: home },
    // Not every machine has a desktop folder.
    ...(desktop.error !== undefined ? [] : [{ kind: 'desktop' as const, path: desktop.desktopPath }]),
  ]
}
