const isWebAddress = (text: string) => /^https?:\/\//i.test(text) && URL.canParse(text)

/** The web addresses in a cell, of which shop systems write several. A path means nothing away from its shop. */
export function pictureAddressesIn(cell: string): string[] {
  const parts = cell.replace(/\s+/g, ' ').split(/[,;|] | (?=https?:)|[,;|](?=https?:|\/)/)
  return [...new Set(parts.map((part) => part.trim().replace(/^\/\//, 'https://')).filter(isWebAddress))]
}
