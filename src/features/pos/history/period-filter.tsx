/*
 * Offers a list of periods and, for the custom one, two date inputs. It keeps no state: each
 * change leaves through onChange as a whole PeriodChoice, and the caller has to pass it back as
 * value. The dates bound each other, and an empty one sets no bound.
 */
import { DateInput } from '@/ui/date-input'
import { Select } from '@/ui/select'
import { PERIODS, type PeriodChoice } from './period'

export interface PeriodFilterProps {
  value: PeriodChoice
  onChange: (choice: PeriodChoice) => void
}

export function PeriodFilter({ value, onChange }: PeriodFilterProps) {
  // The lookup in PERIODS narrows the plain string to a known period; an unknown one changes
  // nothing. Dates are cleared, so "custom" starts without a range.
  const choose = (value: string) => {
    const period = PERIODS.find((one) => one.value === value)?.value
    if (period) onChange({ period, customStart: '', customEnd: '' })
  }
  return (
    <>
      <Select
        aria-label="Period"
        className="sm:w-auto"
        value={value.period}
        onValueChange={choose}
        options={PERIODS}
      />
      {value.period === 'custom' && (
        <div className="flex w-full items-center gap-2 sm:w-auto">
          <DateInput
            aria-label="Start Date"
            placeholder="Start Date"
            value={value.customStart}
            max={value.customEnd || undefined}
            onValueChange={(customStart) => onChange({ ...value, customStart })}
          />
          <span className="text-ink-faint">to</span>
          <DateInput
            aria-label="End Date"
            placeholder="End Date"
            value={value.customEnd}
            min={value.customStart || undefined}
            onValueChange={(customEnd) => onChange({ ...value, customEnd })}
          />
        </div>
      )}
    </>
  )
}
