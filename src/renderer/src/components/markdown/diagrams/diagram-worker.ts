/** Draws diagrams beside the page: what a model wrote is worked on where there is no page, and holds nothing up. */
import mermaid from 'mermaid'
import { errorMessage } from '#shared/error-message.ts'
import type { WorkerAnswer, WorkerRequest } from '../../../base/watched-worker.ts'
import latinFont from '../../../styles/fonts/schibsted-grotesk.woff2?url'
import type { DrawnDiagram } from './draw-diagram.ts'
import { DRAWN_COLOURS, FONT } from './theme.ts'

mermaid.initialize({
  startOnLoad: false,
  securityLevel: 'strict',
  theme: 'base',
  themeVariables: { ...FONT, ...DRAWN_COLOURS },
  secure: [
    'secure',
    'securityLevel',
    'startOnLoad',
    'maxTextSize',
    'maxEdges',
    'theme',
    'themeCSS',
    'themeVariables',
  ],
})

/** Loaded here as well, so that texts are measured as the page will show them. */
const font = loadFont()
let lastDrawing = 0
/** Diagrams are drawn one after the other, in the order in which the page asks. */
let work: Promise<void> = Promise.resolve()

addEventListener('message', ({ data }: MessageEvent<WorkerRequest<string>>) => {
  if ('request' in data) work = work.then(() => draw(data.id, data.request))
})

async function draw(id: number, source: string): Promise<void> {
  await font
  const answer = await mermaid.render(`diagram-${++lastDrawing}`, source).then(
    ({ svg }): DrawnDiagram => ({ svg }),
    (error): DrawnDiagram => ({ error: errorMessage(error) }),
  )
  const message: WorkerAnswer<DrawnDiagram> = { id, answer, isLast: true }
  postMessage(message)
}

async function loadFont(): Promise<void> {
  const face = new FontFace('Schibsted Grotesk', `url(${latinFont})`, { weight: '400 900' })
  // The worker's own fonts, which the page's types do not know.
  const { fonts } = globalThis as unknown as { fonts: FontFaceSet }
  try {
    fonts.add(await face.load())
  } catch (error) {
    console.warn('[Mermaid] Its texts are measured in another font:', error)
  }
}
