/*
 * Sets the shared expense scope to one of `RANGES`; when the current dates match none of them, the
 * value is empty and the placeholder says "Custom dates".
 */
import { Select } from '@/ui/select'
import { RANGES, useExpenseScope } from './use-expense-scope'

export function RangeSelect() {
  const { range, setRange } = useExpenseScope()
  return (
    <Select
      aria-label="Date range"
      className="w-auto min-w-36"
      placeholder={range ? undefined : 'Custom dates'}
      value={range?.value ?? ''}
      onValueChange={setRange}
      options={RANGES}
    />
  )
}
