import { capitalize } from '@/foundation/text/words'
import { LocationService } from '@/services/online-store/location-service'

/** What shoppers can choose who don't share their position. */
export const CITIES = Object.entries(LocationService.kenyaCities).map(([key, position]) => ({
  name: capitalize(key),
  position,
}))
