/** Validates only an edited threshold: stock may fall below it, and has to be counted all the same. */
export const thresholdError = (threshold: number | null, stored: number | null | undefined, held: number) =>
  threshold && threshold !== stored && threshold > held
    ? `Threshold cannot exceed stock (${held} items)`
    : undefined
