/** All controls on one page, for us: `npm run dev`, then /src/sample/index.html. The build leaves it out. */
// This import comes first, as in the window: it sets the order of the CSS layers.
import '../styles/main.css'

import { createRoot } from 'react-dom/client'
import { NotifyToastContainer } from '../components/notices/NotifyToastContainer.tsx'
import { ConfirmDialogProvider } from '../components/ui/ConfirmDialogProvider.tsx'
import { ThemeProvider } from '../components/ui/ThemeProvider.tsx'
import { Toaster } from '../components/ui/Toaster.tsx'
import { TooltipProvider } from '../components/ui/Tooltip.tsx'
import '../locales/texts.ts'
import { loadStores } from '../stores/load-stores.ts'
import { Sample } from './Sample.tsx'

void loadStores()

const root = document.getElementById('root')
if (root)
  createRoot(root).render(
    <ThemeProvider defaultTheme="system">
      <TooltipProvider>
        <Sample />
        <ConfirmDialogProvider />
        <Toaster />
        <NotifyToastContainer />
      </TooltipProvider>
    </ThemeProvider>,
  )
