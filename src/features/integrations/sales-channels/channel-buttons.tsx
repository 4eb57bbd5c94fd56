/*
 * Shows the offered sales channels as a row of buttons, with the one that matches `value` pressed.
 * The choice lives with the parent: a click only hands the button's value to onChange, and 'all'
 * is such a value too.
 */
import { Button } from '@/ui/button'
import { useOfferedChannels } from './use-offered-channels'

interface ChannelButtonsProps {
  value: string
  onChange: (value: string) => void
  /** Adds the choice "all". */
  withAll?: boolean
}

export function ChannelButtons({ value, onChange, withAll }: ChannelButtonsProps) {
  const offeredChannels = useOfferedChannels()
  const choices = withAll ? [{ value: 'all', label: 'All channels' }, ...offeredChannels] : offeredChannels
  return (
    <div className="flex flex-wrap gap-2">
      {choices.map((choice) => (
        <Button
          key={choice.value}
          size="sm"
          variant={choice.value === value ? 'primary' : undefined}
          aria-pressed={choice.value === value}
          onClick={() => onChange(choice.value)}
        >
          {choice.label}
        </Button>
      ))}
    </div>
  )
}
