/*
 * Converts opening hours from stored slot rows to a week that `weekSchema` can check, and back.
 * Reading drops closed rows, so a closed day becomes an empty list, and writing turns that empty
 * list into one closed row again. A second pair of functions rekeys the week by day label and
 * restores it.
 */
import * as z from 'zod'
import type { NewSlot, OperatingHoursSlot } from '@/services/online-store/online-store-settings-service'
import { WEEKDAYS } from '@/services/online-store/opening-hours'
import { requiredText } from '@/shared/forms/schemas'

const time = requiredText('Enter a time')

/** Seven days from Sunday; a day without slots is closed. */
export const weekSchema = z.object({
  days: z.array(z.object({ slots: z.array(z.object({ open_time: time, close_time: time })) })),
})

export type Week = z.output<typeof weekSchema>

export const toWeek = (rows: OperatingHoursSlot[]): Week => ({
  days: WEEKDAYS.map(({ value }) => ({
    slots: rows
      .filter((row) => row.day_of_week === value && !row.is_closed)
      .map(({ open_time, close_time }) => ({ open_time, close_time })),
  })),
})

/** By the day's name, so that two people can change different days at once. */
export const slotsByDay = ({ days }: Week): Record<string, Week['days'][number]['slots'] | undefined> =>
  Object.fromEntries(WEEKDAYS.map(({ value, label }) => [label, days[value]?.slots ?? []]))

export const weekOfDays = (slots: ReturnType<typeof slotsByDay>): Week => ({
  days: WEEKDAYS.map(({ label }) => ({ slots: slots[label] ?? [] })),
})

/**
 * A day's position in `days` becomes its `day_of_week`, so the order must not change. Two slots on
 * Monday get slot numbers 1 and 2.
 */
export const toSlotRows = ({ days }: Week): NewSlot[] =>
  days.flatMap(({ slots }, day_of_week): NewSlot[] =>
    slots.length === 0
      ? [{ day_of_week, is_closed: true, open_time: '00:00', close_time: '00:00', slot_number: 1 }]
      : slots.map((slot, at) => ({ day_of_week, is_closed: false, ...slot, slot_number: at + 1 })),
  )
