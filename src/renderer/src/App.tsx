import { useEffect } from 'react'
import { Layout } from './components/layout/Layout.tsx'
import { useChatStore } from './stores/chat-store.ts'
import { usePlanStore } from './stores/plan-store.ts'

export function App() {
  useEffect(() => {
    void useChatStore.getState().loadFromDb()
    void usePlanStore.getState().loadPlansFromDb()
  }, [])
  return <Layout />
}
