import type { MultiPolygon, Polygon, Position } from 'geojson'
import * as z from 'zod'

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

const geometrySchema = z.object({ type: z.string(), coordinates: z.array(z.unknown()) })
const ringsSchema = z.array(z.array(z.array(z.number()).min(2)).min(3)).min(1)
const shapeSchema = z.union([
  z.object({ type: z.literal('Polygon'), coordinates: ringsSchema }),
  z.object({ type: z.literal('MultiPolygon'), coordinates: z.array(ringsSchema).min(1) }),
])

/** Reads a GeoJSON geometry or Feature, as an object or as JSON text. Throws unless it is an area. */
export function parseZoneShape(value: unknown): ZoneShape {
  const given: unknown = typeof value === 'string' ? JSON.parse(value) : value
  const geometry = geometrySchema.safeParse(
    typeof given === 'object' && given !== null && 'geometry' in given ? given.geometry : given,
  ).data
  if (geometry && geometry.type !== 'Polygon' && geometry.type !== 'MultiPolygon') {
    throw new Error(
      `Unsupported geometry type: ${geometry.type}. Only Polygon and MultiPolygon are supported.`,
    )
  }
  const shape = shapeSchema.safeParse(geometry).data
  if (!shape) throw new Error('Invalid polygon coordinates')
  return shape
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
