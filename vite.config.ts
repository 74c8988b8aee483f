import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  root: 'src/renderer',
  plugins: [react(), tailwindcss()],
  // Workers load parts of themselves when they need them.
  worker: { format: 'es' },
  build: {
    outDir: '../../build/page',
    emptyOutDir: true,
    // The page runs in the Chromium-family browser that set-up found, never in an old one.
    target: 'chrome123',
    // What is built in comes without its own folder, and most of it asks for its licence to be kept.
    license: { fileName: 'licenses.md' },
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      output: {
        codeSplitting: {
          // From this machine itself, requests take longer than bytes: the first screen comes as one file, that of a
          // conversation adds a second, and all other views are a third. Viewers of files stay apart, being large and
          // seldom needed, as do all icons together.
          groups: [
            { name: 'index', tags: ['$initial'], priority: 2 },
            { name: 'conversation', test: /[\\/]layout[\\/]ConversationPage/, priority: 1 },
            { name: 'views', test: /[\\/]components[\\/](?!preview[\\/]viewers|ui[\\/]all-icons)/ },
          ],
        },
      },
    },
  },
})
