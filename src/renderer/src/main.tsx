import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { App } from './App.tsx'
import { registerAllProviders } from './lib/api/registry.ts'
import { registerAllTools } from './lib/tools/families.ts'
import { initProviderStore } from './stores/provider-store.ts'
import './styles/main.css'

registerAllProviders()
initProviderStore()
registerAllTools().catch((error) => console.error('[App] Failed to register tools:', error))

const root = document.getElementById('root')
if (root)
  createRoot(root).render(
    <StrictMode>
      <App />
    </StrictMode>,
  )
