/*
 * Renders the gallery in React's strict mode into the `root` element, if the page has one.
 */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { Gallery } from '@/ui/gallery/gallery'
import '@/ui/theme.css'

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <Gallery />
    </StrictMode>,
  )
}
