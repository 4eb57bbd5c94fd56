/** The display lines of an address, whichever of the usual field names it was stored with. */
export function formatAddressLines(address: unknown): string[] {
  if (typeof address !== 'object' || address === null) return []
  const fields = new Map(Object.entries(address))
  const first = (...keys: string[]) =>
    keys
      .map((key) => fields.get(key))
      .map((value) => (typeof value === 'string' ? value.trim() : ''))
      .find(Boolean) ?? ''
  const place = [
    first('city', 'town'),
    first('state', 'region', 'province'),
    first('postal_code', 'postalCode', 'zip', 'postcode'),
  ]
  return [
    first('name', 'full_name', 'fullName', 'recipient'),
    first('line1', 'address_line1', 'street', 'address'),
    first('line2', 'address_line2'),
    place.filter(Boolean).join(', '),
    first('country', 'country_code'),
    first('phone', 'phone_number'),
  ].filter(Boolean)
}

/** What the delivery fee was asked for: the shopper's position, or a city from the list. The address may lie elsewhere. */
export function feePlaceOf(address: unknown): string | null {
  if (typeof address !== 'object' || address === null) return null
  if ('latitude' in address && 'longitude' in address) return `${address.latitude}, ${address.longitude}`
  return 'fee_city' in address ? String(address.fee_city) : null
}
