import { HardDrive, House, Monitor } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { crumbsOf } from './local-paths.ts'

interface Place {
  name: 'home' | 'desktop' | 'computer'
  path: string
}

const ICONS: Record<Place['name'], ReactNode> = {
  home: <House />,
  desktop: <Monitor />,
  computer: <HardDrive />,
}

/** Where people look first. */
export function PlaceList({ current, onGo }: { current: string | undefined; onGo(path: string): void }) {
  const { t } = useTranslation('dialogs')
  const [places, setPlaces] = useState<Place[]>([])
  useEffect(() => {
    void findPlaces().then(setPlaces)
  }, [])
  return (
    <nav aria-label={t('file.places')} className="ui-places">
      {places.map(({ name, path }) => (
        <button
          key={name}
          type="button"
          title={path}
          aria-current={path === current ? 'location' : undefined}
          onClick={() => onGo(path)}
        >
          {ICONS[name]}
          <span className="truncate">{t(`file.${name}`)}</span>
        </button>
      ))}
    </nav>
  )
}

async function findPlaces(): Promise<Place[]> {
  const [home, desktop] = await Promise.all([
    ipcClient.invoke('AppInfo.getHomeDir'),
    ipcClient.invoke('FsService.listDesktopDirectories'),
  ])
  return [
    { name: 'home', path: home },
    // Not every machine has one.
    ...(desktop.error !== undefined ? [] : [{ name: 'desktop' as const, path: desktop.desktopPath }]),
    { name: 'computer', path: crumbsOf(home)[0]?.path ?? '/' },
  ]
}
