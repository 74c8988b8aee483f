/** All controls on one page, for us: `npm run dev`, then /src/sample/index.html. The build leaves it out. */
import { createRoot } from 'react-dom/client'
import { ThemeProvider } from '../components/ui/ThemeProvider.tsx'
import { TooltipProvider } from '../components/ui/Tooltip.tsx'
import '../styles/main.css'
import { Sample } from './Sample.tsx'

const root = document.getElementById('root')
if (root)
  createRoot(root).render(
    <ThemeProvider defaultTheme="system">
      <TooltipProvider>
        <Sample />
      </TooltipProvider>
    </ThemeProvider>,
  )
