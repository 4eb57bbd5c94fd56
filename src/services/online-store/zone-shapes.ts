import type { MultiPolygon, Polygon, Position } from 'geojson'

export type ZoneShape = Polygon | MultiPolygon

export const ZONE_COLORS = [
  '#3B82F6',
  '#10B981',
  '#F59E0B',
  '#EF4444',
  '#8B5CF6',
  '#EC4899',
  '#06B6D4',
  '#F97316',
] as const

// By hand, since every page of the storefront imports this module and would load the schema library for it.
const listOf =
  <Item>(isItem: (item: unknown) => item is Item, atLeast: number) =>
  (value: unknown): value is Item[] =>
    Array.isArray(value) && value.length >= atLeast && value.every(isItem)
const isPosition = listOf((value): value is number => Number.isFinite(value), 2)
const isPolygon = listOf(listOf(isPosition, 3), 1)
const isMultiPolygon = listOf(isPolygon, 1)

/** Reads a GeoJSON geometry or Feature, as an object or as JSON text. Throws unless it is an area. */
export function parseZoneShape(value: unknown): ZoneShape {
  const geoJson: unknown = typeof value === 'string' ? JSON.parse(value) : value
  const { type, coordinates }: { type?: unknown; coordinates?: unknown } = Object(
    typeof geoJson === 'object' && geoJson !== null && 'geometry' in geoJson ? geoJson.geometry : geoJson,
  )
  if (type === 'Polygon' && isPolygon(coordinates)) return { type, coordinates }
  if (type === 'MultiPolygon' && isMultiPolygon(coordinates)) return { type, coordinates }
  if (typeof type === 'string' && Array.isArray(coordinates) && type !== 'Polygon' && type !== 'MultiPolygon')
    throw new Error(`Unsupported geometry type: ${type}. Only Polygon and MultiPolygon are supported.`)
  throw new Error('Invalid polygon coordinates')
}

/** Like `parseZoneShape`, and null for what isn't an area. */
export function readZoneShape(value: unknown): ZoneShape | null {
  try {
    return parseZoneShape(value)
  } catch {
    return null
  }
}

/** Well-known text, longitude first. */
export function toWkt(shape: ZoneShape): string {
  const list = (items: string[]) => `(${items.join(', ')})`
  const polygon = (rings: Position[][]) => list(rings.map((ring) => list(ring.map(([x, y]) => `${x} ${y}`))))
  return shape.type === 'Polygon'
    ? `POLYGON${polygon(shape.coordinates)}`
    : `MULTIPOLYGON${list(shape.coordinates.map(polygon))}`
}
