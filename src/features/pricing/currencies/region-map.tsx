/*
 * Draws the outlines of the given currency regions on a Leaflet map, next to a caption that counts
 * them. React renders just an empty div; an effect hands it to Leaflet and takes the whole map
 * down again when `regions` changes or the component unmounts. The view is fitted to the outlines
 * by a resize observer, so it follows the size of the container.
 */
import L from 'leaflet'
import 'leaflet/dist/leaflet.css'
import { useEffect, useRef } from 'react'
import type { CurrencyRegion } from '@/foundation/money/store-currency-service'
import { settings } from '@/foundation/runtime/settings'
import { formatCount } from '@/foundation/text/plural'

const OUTLINE = { color: '#3B82F6', fillColor: '#3B82F6', fillOpacity: 0.2 }

export function RegionMap({ regions }: { regions: CurrencyRegion[] }) {
  const container = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!container.current) return
    // This world view is what stays on screen when there are no outlines to fit.
    const map = L.map(container.current, { zoomAnimation: false }).setView([0, 0], 2)
    L.tileLayer(settings.mapTilesUrl, { maxZoom: 19, attribution: '© OpenStreetMap contributors' }).addTo(map)
    const outlines = L.geoJSON(
      regions.map(({ geometry }) => geometry),
      { style: OUTLINE },
    ).addTo(map)
    // The dialog has no size until it is shown.
    const observer = new ResizeObserver(() => {
      map.invalidateSize()
      const bounds = outlines.getBounds()
      // Without regions the bounds are invalid, and `fitBounds` would throw on them.
      if (bounds.isValid()) map.fitBounds(bounds, { padding: [20, 20], animate: false })
    })
    observer.observe(container.current)
    return () => {
      // Leaflet refuses a container that still holds a map, so the next run of the effect would
      // throw without `remove`.
      observer.disconnect()
      map.remove()
    }
  }, [regions])
  return (
    <div className="relative">
      <div ref={container} className="isolate h-96 rounded-xl border border-line" />
      <div className="absolute top-2 right-2 rounded-lg bg-surface px-3 py-2 text-xs shadow">
        <p className="font-medium">Interactive Preview</p>
        <p className="text-ink-soft">{`Visualizing boundaries for ${formatCount(regions.length, 'zone')}.`}</p>
      </div>
    </div>
  )
}
