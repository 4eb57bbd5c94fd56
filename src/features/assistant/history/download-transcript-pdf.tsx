import { createRoot } from 'react-dom/client'
import { saveFile } from '@/foundation/files/save-file'
import type { AssistantChartSpec } from '@/services/assistant/assistant-conversations'
import AssistantChart from '../answer/assistant-chart'
import { transcriptFileStem } from './chat-labels'
import {
  buildTranscriptPdf,
  type ChartPictures,
  type TranscriptHeading,
  type TranscriptMessage,
} from './transcript-pdf'

const WIDTH = 720
const HEIGHT = 340
const SCALE = 2
const DRAW_TIMEOUT_MS = 3000
/** The legend's markers are drawings too, deeper in the wrapper. */
const DRAWING = '.recharts-wrapper > svg'
const MARKS = '.recharts-rectangle, .recharts-line-curve, .recharts-sector, .recharts-cartesian-axis-tick'
const INHERITED_STYLES = [
  'fill',
  'stroke',
  'stroke-width',
  'font-family',
  'font-size',
  'font-weight',
  'text-anchor',
]

const nextFrame = () => new Promise(requestAnimationFrame)

async function waitForChartDrawn(holder: HTMLElement): Promise<SVGSVGElement | null> {
  const deadline = Date.now() + DRAW_TIMEOUT_MS
  while (!holder.querySelector(`${DRAWING} :is(${MARKS})`) && Date.now() < deadline) await nextFrame()
  await nextFrame()
  await nextFrame()
  return holder.querySelector<SVGSVGElement>(DRAWING)
}

/** The drawing on its own, with what it inherits from the page's style sheets written into it. */
function serialise(drawing: SVGSVGElement): string {
  const copy = document.importNode(drawing, true)
  const copies = copy.querySelectorAll<SVGElement>('*')
  drawing.querySelectorAll('*').forEach((source, index) => {
    const computed = getComputedStyle(source)
    for (const name of INHERITED_STYLES)
      copies[index]?.style.setProperty(name, computed.getPropertyValue(name))
  })
  copy.removeAttribute('style')
  return new XMLSerializer().serializeToString(copy)
}

async function rasterizeChartSvg(drawing: SVGSVGElement): Promise<Uint8Array | null> {
  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(serialise(drawing))}`
  await image.decode()
  const canvas = Object.assign(document.createElement('canvas'), {
    width: WIDTH * SCALE,
    height: HEIGHT * SCALE,
  })
  const context = canvas.getContext('2d')
  if (!context) return null
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  const png = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png'))
  return png && new Uint8Array(await png.arrayBuffer())
}

/** Draws the charts off-screen, one after the other. One that fails is left out. */
async function pictureCharts(charts: AssistantChartSpec[]): Promise<ChartPictures> {
  const pictures: ChartPictures = new Map()
  for (const chart of charts) {
    const box = document.body.appendChild(document.createElement('div'))
    box.style.cssText = `position: fixed; top: 0; left: -10000px; width: ${WIDTH}px; background: #fff`
    const root = createRoot(box)
    root.render(<AssistantChart chart={chart} height={HEIGHT} expanded animate={false} />)
    const drawing = await waitForChartDrawn(box)
    const png = drawing && (await rasterizeChartSvg(drawing).catch(() => null))
    if (png) pictures.set(chart.id, png)
    root.unmount()
    box.remove()
  }
  return pictures
}

export async function downloadTranscriptPdf(
  heading: TranscriptHeading,
  messages: TranscriptMessage[],
): Promise<void> {
  const bytes = await buildTranscriptPdf(heading, messages, pictureCharts)
  saveFile(
    new File([new Uint8Array(bytes)], `${transcriptFileStem(heading.title)}.pdf`, {
      type: 'application/pdf',
    }),
  )
}
