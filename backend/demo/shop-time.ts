const DAY = 86400000
/** Nairobi is three hours ahead of UTC all year. */
const AHEAD = 3 * 3600000

/** The moment when the shop's clocks showed this time, so many days ago. */
export function shopTime(daysAgo: number, hour: number, minute = 0, second = 0): Date {
  const today = Math.floor((Date.now() + AHEAD) / DAY) * DAY - AHEAD
  return new Date(today - daysAgo * DAY + ((hour * 60 + minute) * 60 + second) * 1000)
}

/** 0 is Sunday. */
export const shopWeekday = (daysAgo: number): number =>
  new Date(shopTime(daysAgo, 12).getTime() + AHEAD).getUTCDay()

/** The calendar date on the shop's clocks. */
export const dateOf = (date: Date): string => new Date(date.getTime() + AHEAD).toISOString().slice(0, 10)
