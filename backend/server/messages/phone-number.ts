import { type CountryCode, parsePhoneNumberFromString } from 'libphonenumber-js'

/**
 * A number in the international form that providers ask for. Local ones, such as 0712 345678, are the store's country's;
 * one that can't be, such as a number abroad without its plus, is sent as it was typed.
 */
export function internationalNumber(phone: string, country?: CountryCode | null): string {
  const number = parsePhoneNumberFromString(phone, country ?? undefined)
  return number?.isValid() ? number.number : phone.replace(/[\s().-]/g, '')
}
