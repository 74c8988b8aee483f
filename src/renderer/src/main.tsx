import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { App } from './App.tsx'
import { TooltipProvider } from './components/ui/Tooltip.tsx'
import { registerAllProviders } from './lib/api/registry.ts'
import './locales/texts.ts'
import './styles/main.css'

registerAllProviders()

const root = document.getElementById('root')
if (root)
  createRoot(root).render(
    <StrictMode>
      <TooltipProvider>
        <App />
      </TooltipProvider>
    </StrictMode>,
  )
