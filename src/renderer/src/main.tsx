// This import comes first: it sets the order of the CSS layers, which the components' own styles join.
import './styles/main.css'

import { StrictMode, useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { App } from './App.tsx'
import { loadFirstScreen } from './features/first-screen.ts'
import { startFeatures } from './features/start-steps.ts'

function Page() {
  useEffect(startFeatures, [])
  return <App />
}

const root = document.getElementById('root')
if (root)
  void loadFirstScreen().then(() =>
    createRoot(root).render(
      <StrictMode>
        <Page />
      </StrictMode>,
    ),
  )
