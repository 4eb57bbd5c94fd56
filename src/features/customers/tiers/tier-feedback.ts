/** The mutation options that every write to the tiers shares. */
export const tierFeedback = (success: string, failure: string) =>
  ({
    invalidates: [['customers', 'tiers']],
    successToast: { title: 'Success', description: success, variant: 'success' },
    errorToast: failure,
  }) as const
