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
    chunkSizeWarningLimit: 2000,
  },
})
