/*
 * Draws one delivery area on a Leaflet map with Geoman's tools and passes each change to
 * `onShapeChange`. The first effect builds the map, its handlers and the group that holds the
 * area, then stores map and group in `view`. That state change starts the second effect, which
 * brings `shape` and `color` onto the map. The `drawn` ref links the two directions: it holds the
 * JSON of the shape last reported or drawn, so a shape coming back from the parent isn't drawn
 * over itself.
 */
import L from 'leaflet'
import 'leaflet/dist/leaflet.css'
import '@geoman-io/leaflet-geoman-free'
import '@geoman-io/leaflet-geoman-free/dist/leaflet-geoman.css'
import iconUrl from 'leaflet/dist/images/marker-icon.png'
import iconRetinaUrl from 'leaflet/dist/images/marker-icon-2x.png'
import shadowUrl from 'leaflet/dist/images/marker-shadow.png'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { settings } from '@/foundation/runtime/settings'
import { calculateArea, formatArea } from '@/services/online-store/coordinates'
import { readZoneShape, type ZoneShape } from '@/services/online-store/zone-shapes'

/**
 * The image addresses come from the bundler, because Leaflet's own defaults are bare file names
 * that a bundle doesn't serve. The spread keeps the default sizes and anchors, so the pin's tip
 * still sits on the point.
 */
const MARKER = L.icon({ ...L.Icon.Default.prototype.options, iconUrl, iconRetinaUrl, shadowUrl })
/**
 * Latitude comes first, as Leaflet expects. This centre is used with zoom 4 when the store has no
 * coordinates.
 */
const WITHOUT_LOCATION: L.LatLngTuple = [39.8283, -98.5795]

interface ZoneMapProps {
  store: { name: string; latitude?: number | null; longitude?: number | null }
  shape: ZoneShape | null
  color: string
  onShapeChange: (shape: ZoneShape | null) => void
}

/**
 * The popup is built from DOM nodes, so a store name with markup in it shows as plain text.
 * `pmIgnore` keeps Geoman's edit and removal tools off the marker.
 */
function markStore(map: L.Map, point: L.LatLngTuple, name: string): void {
  const popup = document.createElement('div')
  popup.append(Object.assign(document.createElement('strong'), { textContent: name }))
  popup.append(document.createElement('br'), 'Your Store Location')
  L.marker(point, { icon: MARKER, alt: name, pmIgnore: true })
    .addTo(map)
    .bindPopup(popup, { autoPan: false })
    .openPopup()
}

function addDrawingTools(map: L.Map): void {
  map.pm.setGlobalOptions({ allowSelfIntersection: false })
  // With these switched off, what remains is drawing a polygon, editing its corners and removing
  // it.
  map.pm.addControls({
    position: 'topright',
    drawMarker: false,
    drawCircleMarker: false,
    drawPolyline: false,
    drawRectangle: false,
    drawCircle: false,
    drawText: false,
    dragMode: false,
    cutPolygon: false,
    rotateMode: false,
  })
  // The tools are links without a text, and their titles are on the boxes around them.
  for (const tool of map.getContainer().querySelectorAll<HTMLElement>('.button-container[title]'))
    tool.querySelector('a')?.setAttribute('aria-label', tool.title)
}

/** Reports the area of the outline being drawn, with the pointer as its next corner; null while there is none. */
function measureDrawing(map: L.Map, onArea: (squareMeters: number | null) => void): void {
  // Shared by the handlers below. It is undefined between drawings, which makes `measure` report
  // null on plain mouse moves.
  let outline: L.Polyline | undefined
  const measure = (pointer?: L.LatLng) => {
    // The corners and the pointer are flattened into one list, and a missing pointer adds nothing.
    // With two corners set, a mouse move gives three points and so an area, while `pm:vertexadded`
    // alone gives two and reports null.
    const corners = outline ? [outline.getLatLngs(), pointer ?? []].flat(3) : []
    const points = corners.map(({ lat, lng }) => ({ latitude: lat, longitude: lng }))
    onArea(points.length < 3 ? null : calculateArea(points))
  }
  map.on('pm:drawstart', ({ workingLayer }) => {
    outline = workingLayer instanceof L.Polyline ? workingLayer : undefined
    outline?.on('pm:vertexadded', () => measure())
  })
  map.on('mousemove', ({ latlng }) => measure(latlng))
  // The outline must be cleared before measuring, or the last area would stay on screen after
  // drawing ends.
  map.on('pm:drawend', () => {
    outline = undefined
    measure()
  })
}

/** A map on which one area is drawn, reshaped or removed. It works without its tiles too. */
export default function ZoneMap({
  store: { name, latitude, longitude },
  shape,
  color,
  onShapeChange,
}: ZoneMapProps) {
  const container = useRef<HTMLDivElement>(null)
  const [view, setView] = useState<{ map: L.Map; group: L.FeatureGroup } | null>(null)
  const [areTilesMissing, setAreTilesMissing] = useState(false)
  const [area, setArea] = useState<number | null>(null)
  /** What the map itself reported last, and so needn't draw again. */
  const drawn = useRef<string>(undefined)
  // As an effect event this calls the latest `onShapeChange` without being a dependency, so a new
  // callback from the parent doesn't rebuild the map. Without a polygon it reports null.
  const report = useEffectEvent((layer?: L.Layer) => {
    const next = layer instanceof L.Polygon ? readZoneShape(layer.toGeoJSON()) : null
    // Noted before the parent is told, so that the second effect finds the returned shape equal
    // and leaves the layer and the view alone.
    drawn.current = JSON.stringify(next)
    onShapeChange(next)
  })

  useEffect(() => {
    if (!container.current) return
    // Compared with null rather than tested for truth, because 0 is a valid latitude and
    // longitude.
    const point: L.LatLngTuple | null = latitude != null && longitude != null ? [latitude, longitude] : null
    // The store's popup closes as drawing starts. Fading out, it would still take the first corners' clicks.
    const map = L.map(container.current, { zoomAnimation: false, fadeAnimation: false }).setView(
      point ?? WITHOUT_LOCATION,
      point ? 13 : 4,
    )
    L.tileLayer(settings.mapTilesUrl, { maxZoom: 19, attribution: '© OpenStreetMap contributors' })
      .on('tileerror', () => setAreTilesMissing(true))
      .on('tileload', () => setAreTilesMissing(false))
      .addTo(map)
    if (point) markStore(map, point, name)
    addDrawingTools(map)
    measureDrawing(map, setArea)

    const group = L.featureGroup().addTo(map)
    group.on('pm:edit', ({ layer }) => report(layer))
    map.on('pm:drawstart', () => map.closePopup())
    // Clearing the group first keeps it to one area: a newly drawn polygon replaces the one before
    // it.
    map.on('pm:create', ({ layer }) => {
      group.clearLayers().addLayer(layer)
      report(layer)
    })
    map.on('pm:remove', () => {
      group.clearLayers()
      report()
    })
    // The dialog may still be opening, or change its size later.
    const observer = new ResizeObserver(() => map.invalidateSize())
    observer.observe(container.current)
    // A new map starts empty. Since even a null shape serializes to the text "null", undefined
    // never matches, and the second effect draws the current shape again.
    drawn.current = undefined
    setView({ map, group })
    return () => {
      observer.disconnect()
      map.remove()
    }
  }, [name, latitude, longitude])

  useEffect(() => {
    if (!view) return
    const { map, group } = view
    // Only a shape from outside gets past this check, so the view isn't refitted while the user
    // reshapes the area.
    if (JSON.stringify(shape) !== drawn.current) {
      drawn.current = JSON.stringify(shape)
      group.clearLayers()
      if (shape) {
        group.addLayer(L.GeoJSON.geometryToLayer({ type: 'Feature', geometry: shape, properties: {} }))
        map.fitBounds(group.getBounds(), { animate: false, padding: [16, 16] })
      }
    }
    // Applied on each run, even when nothing was redrawn, so a new colour reaches the existing
    // area. The path options and guide lines cover the next drawing.
    const style = { color, fillColor: color, fillOpacity: 0.3 }
    group.setStyle(style)
    map.pm.setPathOptions(style)
    map.pm.setGlobalOptions({ templineStyle: { color }, hintlineStyle: { color, dashArray: [5, 5] } })
  }, [view, shape, color])

  return (
    <>
      <div className="relative">
        <section
          ref={container}
          aria-label="Zone map"
          className="isolate h-80 rounded-lg border border-line"
        />
        {area !== null && (
          <p className="pointer-events-none absolute start-2 bottom-6 rounded-md border border-line bg-surface px-2 py-1 font-medium text-xs tabular-nums">
            {`Area: ${formatArea(area)}`}
          </p>
        )}
      </div>
      {areTilesMissing && (
        <p className="text-ink-faint text-xs">
          The map's background could not be loaded. You can still draw the zone.
        </p>
      )}
    </>
  )
}
