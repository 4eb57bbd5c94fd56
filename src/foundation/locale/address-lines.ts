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

/** A storefront order may have a position and no street. */
export const pinOf = (address: unknown) =>
  address && typeof address === 'object' && 'latitude' in address && 'longitude' in address
    ? `${address.latitude}, ${address.longitude}`
    : null

/** The city that the delivery fee was asked for, where the shopper chose one from the list. The address may lie elsewhere. */
export const feeCityOf = (address: unknown) =>
  address && typeof address === 'object' && 'fee_city' in address ? String(address.fee_city) : null
