/*
 * Offers the cities of `CITIES` as a group of buttons and reports the one pressed. It holds no
 * state: the caller passes the choice back as `chosen`.
 */
import { cn } from '@/ui/cn'
import { CHIP } from '../frame/shop-styles'
import { CITIES } from './cities'
import type { ShopperCoordinates } from './shopper-position'

interface CityChoiceProps {
  /**
   * Compared with the city names, so null or 'Custom Location' leaves every button unpressed.
   */
  chosen: string | null
  /**
   * The name comes second, so a function that takes only a position, such as `setLocation`, fits
   * as it is.
   */
  onChoose: (position: ShopperCoordinates, name: string) => void
  className?: string
}

export function CityChoice({ chosen, onChoose, className }: CityChoiceProps) {
  return (
    <fieldset className={cn('grid grid-cols-2 gap-2', className)}>
      <legend className="mb-2 text-ink-soft">Or choose a city</legend>
      {CITIES.map(({ name, position }) => (
        <button
          key={name}
          type="button"
          aria-pressed={name === chosen}
          className={cn(CHIP, 'justify-center')}
          onClick={() => onChoose(position, name)}
        >
          {name}
        </button>
      ))}
    </fieldset>
  )
}
