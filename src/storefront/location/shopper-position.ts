/*
 * Turns stored text back into a position, and metres into a label.
 */
import { type Coordinates, isValidCoordinates } from '@/services/online-store/coordinates'

export type ShopperCoordinates = Coordinates

/**
 * Text that isn't JSON, or is the JSON value `null`, throws and ends as null. Other properties of
 * the stored object are dropped.
 */
export function parsePosition(stored: string | null): ShopperCoordinates | null {
  try {
    const { latitude, longitude } = JSON.parse(stored ?? '{}')
    return isValidCoordinates({ latitude, longitude }) ? { latitude, longitude } : null
  } catch {
    return null
  }
}

/**
 * One decimal is always shown: 10,000 gives '10.0km'.
 */
export const formatKilometres = (meters: number) => `${(meters / 1000).toFixed(1)}km`
