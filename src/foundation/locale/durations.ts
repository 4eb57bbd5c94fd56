/**
 * 24 × 60 × 60 × 1,000 milliseconds; a day on which the clocks change is longer or shorter.
 */
export const DAY_MS = 86_400_000
