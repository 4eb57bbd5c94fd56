/** Decimal degrees. */
export interface Coordinates {
  latitude: number
  longitude: number
}

const EARTH_RADIUS_METERS = 6_371_000

const radians = (degrees: number) => (degrees * Math.PI) / 180

/**
 * NaN passes the typeof checks but fails the comparisons, so it is refused along with missing
 * values. The limits themselves are accepted.
 */
export function isValidCoordinates({ latitude, longitude }: Partial<Coordinates>): boolean {
  return (
    typeof latitude === 'number' &&
    typeof longitude === 'number' &&
    Math.abs(latitude) <= 90 &&
    Math.abs(longitude) <= 180
  )
}

/** Great-circle distance in metres. */
export function calculateDistance(from: Coordinates, to: Coordinates): number {
  // Haversine formula: a is the squared half-chord on a unit sphere, 0 for equal points and 1 for
  // opposite ones. The cosines shrink the longitude term towards the poles.
  const a =
    Math.sin(radians(to.latitude - from.latitude) / 2) ** 2 +
    Math.cos(radians(from.latitude)) *
      Math.cos(radians(to.latitude)) *
      Math.sin(radians(to.longitude - from.longitude) / 2) ** 2
  return EARTH_RADIUS_METERS * 2 * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a))
}

export const formatDistance = (meters: number) =>
  meters < 1000 ? `${Math.round(meters)}m` : `${(meters / 1000).toFixed(1)}km`

/** The square metres that an outline encloses on the sphere, whichever way it is drawn. */
export function calculateArea(corners: Coordinates[]): number {
  const sum = corners.reduce((total, from, at) => {
    // The modulo joins the last corner to the first, so an outline may leave out its closing
    // corner. Repeating it adds 0.
    const to = corners[(at + 1) % corners.length] ?? from
    const height = Math.sin(radians(from.latitude)) + Math.sin(radians(to.latitude))
    return total + radians(to.longitude - from.longitude) * height
  }, 0)
  // The sum's sign depends on the drawing direction, so the absolute value is taken.
  return (Math.abs(sum) * EARTH_RADIUS_METERS ** 2) / 2
}

export const formatArea = (squareMeters: number) =>
  squareMeters < 10_000 ? `${Math.round(squareMeters)} m²` : `${(squareMeters / 1e6).toFixed(2)} km²`
