import { useEffect, useState } from 'react'
import { ipcClient } from './lib/ipc/ipc-client.ts'

export function App() {
  const [home, setHome] = useState('')
  useEffect(() => {
    void ipcClient.invoke('AppInfo.getHomeDir').then(setHome)
  }, [])
  return <main>{home}</main>
}
