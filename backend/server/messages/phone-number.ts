import { getCountries, parsePhoneNumberFromString } from 'libphonenumber-js'

const countryNames = new Intl.DisplayNames('en', { type: 'region' })

/** Stores write their country as they like: "Kenya" or "KE". */
function countryCode(country: string | null | undefined) {
  const wanted = country?.trim().toLowerCase()
  return getCountries().find((code) =>
    [code, countryNames.of(code)].some((name) => name?.toLowerCase() === wanted),
  )
}

/** A number in the international form that providers ask for. Local ones, such as 0712 345678, are the store's country's. */
export function internationalNumber(phone: string, country: string | null | undefined): string {
  return parsePhoneNumberFromString(phone, countryCode(country))?.number ?? phone.replace(/[\s().-]/g, '')
}
