/** What the storefront calls itself, as do the mails that it sends its shoppers. */
export const shopName = (marketplaceName: string | null | undefined): string =>
  marketplaceName?.trim() || 'Brellix Shop'
