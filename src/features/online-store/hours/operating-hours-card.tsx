/*
 * Edits the store's weekly opening hours as one form, with a row per weekday and one or more time
 * slots in each. The rows from the backend become a `Week` for the form, and a per-day record when
 * edits are merged on saving. `WeekForm` remembers the week it last saw, so saving can tell the
 * merchant's changes from what is stored by then. After a save, the remembered week and the form
 * both move on to the freshly read one.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { useFieldArray } from 'react-hook-form'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import {
  OnlineStoreSettingsService,
  operatingHoursQuery,
} from '@/services/online-store/online-store-settings-service'
import { WEEKDAYS } from '@/services/online-store/opening-hours'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { useZodForm, type ZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { FormSkeleton } from '@/ui/form-skeleton'
import { IconButton } from '@/ui/icon-button'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { useLeaveGuard } from '@/ui/use-leave-guard'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { HoursHelp } from './help-panels'
import { slotsByDay, toSlotRows, toWeek, type Week, weekOfDays, weekSchema } from './weekly-hours'

/**
 * The slot added when a day is opened or another slot is requested, whatever slots the day already
 * has.
 */
const NEW_SLOT = { open_time: '09:00', close_time: '17:00' }

export function OperatingHoursCard() {
  // The form reads the week once, so it must not start from an outdated copy.
  const query = useQuery({ ...operatingHoursQuery(useStoreId()), gcTime: 0 })
  return (
    <QueryState
      query={query}
      loading={<FormSkeleton fields={6} />}
      errorTitle="Failed to load operating hours"
    >
      {(rows) => <WeekForm stored={toWeek(rows)} />}
    </QueryState>
  )
}

/**
 * `stored` only provides the starting values. A later refetch doesn't replace what is being typed;
 * the form moves to new data through `form.reset` after a save.
 */
function WeekForm({ stored }: { stored: Week }) {
  const timeZone = useStoreTimezone()
  // The week the edits are measured against. It is state rather than the `stored` prop because it
  // has to advance with each save.
  const [seen, setSeen] = useState(stored)
  const save = useStoreMutation({
    // Saving compares the form with `seen`, merges the edited days with the stored ones and writes
    // the whole week. The write is skipped when no day was edited and rows already exist.
    mutationFn: async (storeId, week: Week) => {
      const readRows = () => OnlineStoreSettingsService.getOperatingHours(storeId)
      const readAgain = async () => toWeek(await readRows())
      const readDays = async () => slotsByDay(await readAgain())
      const editedDays = await mergedEdits(slotsByDay(week), slotsByDay(seen), readDays)
      // A week that was never saved reads as closed on all days, but closes none.
      if (Object.keys(editedDays).length > 0 || (await readRows()).length === 0) {
        // Read again just before writing, with the edited days spread last so that they win. If
        // `editedDays` holds only day 1, the other days are written as they are stored now, not as
        // this form loaded them.
        const mergedWeek = weekOfDays({ ...(await readDays()), ...editedDays })
        await OnlineStoreSettingsService.setOperatingHours(storeId, toSlotRows(mergedWeek))
      }
      // Returns the week as stored rather than as submitted, so `onSuccess` also picks up days
      // that were changed elsewhere.
      return readAgain()
    },
    // Both have to move together. With an old `seen`, the next save would compare against a week
    // that no longer holds; without the reset, the form would stay dirty. The `void` is spelled
    // out because `save` and `form` refer to each other, which defeats type inference.
    onSuccess: (saved): void => {
      setSeen(saved)
      form.reset(saved)
    },
    invalidates: [['operating-hours']],
    successToast: 'Operating hours saved successfully',
    errorToast: 'Failed to save operating hours',
  })
  const form = useZodForm({
    schema: weekSchema,
    defaultValues: stored,
    onSubmit: save.mutateAsync,
  })
  // React Hook Form tracks `isDirty` only if it is read during render, so it is taken out here and
  // handed to both guards.
  const { isDirty } = form.formState
  useUnsavedChangesGuard(isDirty)
  useLeaveGuard(isDirty)
  return (
    <Form form={form}>
      <Card
        title="Operating Hours"
        actions={
          <Button type="submit" size="sm" busy={form.isSubmitting}>
            Save Hours
          </Button>
        }
      >
        <p className="pb-2 text-ink-soft text-sm">
          In the store's time zone, {timeZone}, which is set under Settings → General.
        </p>
        <ul inert={form.isSending} className="divide-y divide-line-soft">
          {WEEKDAYS.map(({ value, label }) => (
            <DayRow key={value} form={form} day={value} name={label} />
          ))}
        </ul>
        <HoursHelp />
      </Card>
    </Form>
  )
}

/**
 * One weekday, bound to `days.<day>.slots` in the week's form. Its changes stay in the form until
 * the whole week is submitted.
 */
function DayRow({ form, day, name }: { form: ZodForm<Week, Week>; day: number; name: string }) {
  const { fields, append, remove } = useFieldArray({ control: form.control, name: `days.${day}.slots` })
  // There is no separate open flag: a day without slots is closed. The switch therefore adds a
  // first slot to open the day, and calls `remove()` without an index to drop all of them.
  const isOpen = fields.length > 0
  // Without `shouldFocus: false`, the field array would move focus from the button or switch into
  // the new time input.
  const addSlot = () => append(NEW_SLOT, { shouldFocus: false })
  const time = { form, type: 'time', hideLabel: true, className: 'min-w-0 flex-1 [&_input]:max-sm:px-1.5' }
  // A slot can be removed only while the day has more than one, so closing a day is left to the
  // switch. Rows after the first keep their add button but make it invisible, which holds its
  // space and keeps the time inputs aligned. Rows are keyed by the field array's own id, not by
  // index, so removing a middle slot doesn't mix up the inputs.
  return (
    <li className="flex flex-wrap items-start gap-x-3 gap-y-2 py-2 text-sm">
      <div className="flex h-9 w-32 items-center justify-between font-medium">
        {name}
        <ToggleSwitch
          aria-label={`${name} Is Open`}
          title={isOpen ? 'Open - click to close' : 'Closed - click to open'}
          checked={isOpen}
          onCheckedChange={(open) => (open ? addSlot() : remove())}
        />
      </div>
      {isOpen ? (
        <div className="flex min-w-0 grow basis-64 flex-col gap-2">
          {fields.map((slot, at) => (
            <div key={slot.id} className="flex items-center gap-1 text-ink-soft sm:gap-1.5">
              <TextField {...time} name={`days.${day}.slots.${at}.open_time`} label={`${name} opens`} />
              to
              <TextField {...time} name={`days.${day}.slots.${at}.close_time`} label={`${name} closes`} />
              {fields.length > 1 && (
                <IconButton size="sm" label="Remove slot" icon={<X />} onClick={() => remove(at)} />
              )}
              <IconButton
                size="sm"
                label="Add Slot"
                icon={<Plus />}
                className={at > 0 ? 'invisible' : undefined}
                onClick={addSlot}
              />
            </div>
          ))}
        </div>
      ) : (
        <p className="text-ink-faint leading-9">Closed</p>
      )}
    </li>
  )
}
