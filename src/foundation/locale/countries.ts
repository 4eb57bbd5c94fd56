import data from 'i18n-iso-countries/langs/en.json'
import { CURRENCY_LIST } from '@/foundation/money/currency-list'

interface CountryOption {
  value: string
  label: string
  /** The other names that a search finds it by. */
  keywords: string[]
}

/** Each code's English names, the official one first. */
const NAMES = new Map<string, string[]>(
  Object.entries(data.countries).map(([code, names]) => [code, [names].flat()]),
)
const OFFICIAL = new Map([...NAMES].map(([code, [official = code]]) => [code, official]))

const byLabel = (a: CountryOption, b: CountryOption) => a.label.localeCompare(b.label)

/** Nobody lives there, and "United St" and Enter would choose them for people in the United States. */
const MINOR_OUTLYING_ISLANDS = 'UM'

/** For forms that store a country by its English name. */
export const COUNTRY_NAME_OPTIONS: CountryOption[] = [...NAMES]
  .filter(([code]) => code !== MINOR_OUTLYING_ISLANDS)
  .map(([code, [name = code, ...keywords]]) => ({ value: name, label: name, keywords }))
  .sort(byLabel)

export const COUNTRY_CODE_OPTIONS: CountryOption[] = [...NAMES]
  .map(([code, [name = code, ...keywords]]) => ({ value: code, label: `${name} (${code})`, keywords }))
  .sort(byLabel)

/** The currency in use in each country, by the country's two letters. */
export const COUNTRY_CURRENCY: Record<string, string> = Object.fromEntries(
  Object.entries({
    EUR: 'AD AT AX BE BL CY DE EE ES FI FR GF GP GR HR IE IT LT LU LV MC ME MF MQ MT NL PM PT RE SI SK SM VA YT',
    AED: 'AE',
    AFN: 'AF',
    XCD: 'AG AI DM GD KN LC MS VC',
    ALL: 'AL',
    AMD: 'AM',
    AOA: 'AO',
    ARS: 'AR',
    USD: 'AS BQ EC FM GU IO MH MP PR PW SV TC TL US VG VI',
    AUD: 'AU CC CX KI NF NR TV',
    AWG: 'AW',
    AZN: 'AZ',
    BAM: 'BA',
    BBD: 'BB',
    BDT: 'BD',
    XOF: 'BF BJ CI GW ML NE SN TG',
    BGN: 'BG',
    BHD: 'BH',
    BIF: 'BI',
    BMD: 'BM',
    BND: 'BN',
    BOB: 'BO',
    BRL: 'BR',
    BSD: 'BS',
    BTN: 'BT',
    BWP: 'BW',
    BYN: 'BY',
    BZD: 'BZ',
    CAD: 'CA',
    CDF: 'CD',
    XAF: 'CF CG CM GA GQ TD',
    CHF: 'CH LI',
    NZD: 'CK NU NZ PN TK',
    CLP: 'CL',
    CNY: 'CN',
    COP: 'CO',
    CRC: 'CR',
    CUP: 'CU',
    CVE: 'CV',
    ANG: 'CW SX',
    CZK: 'CZ',
    DJF: 'DJ',
    DKK: 'DK FO GL',
    DOP: 'DO',
    DZD: 'DZ',
    EGP: 'EG',
    MAD: 'EH MA',
    ERN: 'ER',
    ETB: 'ET',
    FJD: 'FJ',
    FKP: 'FK',
    GBP: 'GB GG IM JE',
    GEL: 'GE',
    GHS: 'GH',
    GIP: 'GI',
    GMD: 'GM',
    GNF: 'GN',
    GTQ: 'GT',
    GYD: 'GY',
    HKD: 'HK',
    HNL: 'HN',
    HTG: 'HT',
    HUF: 'HU',
    IDR: 'ID',
    ILS: 'IL PS',
    INR: 'IN',
    IQD: 'IQ',
    IRR: 'IR',
    ISK: 'IS',
    JMD: 'JM',
    JOD: 'JO',
    JPY: 'JP',
    KES: 'KE',
    KGS: 'KG',
    KHR: 'KH',
    KMF: 'KM',
    KPW: 'KP',
    KRW: 'KR',
    KWD: 'KW',
    KYD: 'KY',
    KZT: 'KZ',
    LAK: 'LA',
    LBP: 'LB',
    LKR: 'LK',
    LRD: 'LR',
    LSL: 'LS',
    LYD: 'LY',
    MDL: 'MD',
    MGA: 'MG',
    MKD: 'MK',
    MMK: 'MM',
    MNT: 'MN',
    MOP: 'MO',
    MRU: 'MR',
    MUR: 'MU',
    MVR: 'MV',
    MWK: 'MW',
    MXN: 'MX',
    MYR: 'MY',
    MZN: 'MZ',
    NAD: 'NA',
    XPF: 'NC PF WF',
    NGN: 'NG',
    NIO: 'NI',
    NOK: 'NO SJ',
    NPR: 'NP',
    OMR: 'OM',
    PAB: 'PA',
    PEN: 'PE',
    PGK: 'PG',
    PHP: 'PH',
    PKR: 'PK',
    PLN: 'PL',
    PYG: 'PY',
    QAR: 'QA',
    RON: 'RO',
    RSD: 'RS',
    RUB: 'RU',
    RWF: 'RW',
    SAR: 'SA',
    SBD: 'SB',
    SCR: 'SC',
    SDG: 'SD',
    SEK: 'SE',
    SGD: 'SG',
    SHP: 'SH',
    SLE: 'SL',
    SOS: 'SO',
    SRD: 'SR',
    SSP: 'SS',
    STN: 'ST',
    SYP: 'SY',
    SZL: 'SZ',
    THB: 'TH',
    TJS: 'TJ',
    TMT: 'TM',
    TND: 'TN',
    TOP: 'TO',
    TRY: 'TR',
    TTD: 'TT',
    TWD: 'TW',
    TZS: 'TZ',
    UAH: 'UA',
    UGX: 'UG',
    UYU: 'UY',
    UZS: 'UZ',
    VES: 'VE',
    VND: 'VN',
    VUV: 'VU',
    WST: 'WS',
    YER: 'YE',
    ZAR: 'ZA',
    ZMW: 'ZM',
    ZWG: 'ZW',
  }).flatMap(([currency, countries]) => countries.split(' ').map((code) => [code, currency])),
)

/** The countries' names; a code without a name stays as it is. */
export function formatCountryCodes(codes: string[]): string {
  return codes.map((code) => OFFICIAL.get(code.toUpperCase()) ?? code).join(', ')
}

/** The currency to suggest for a country known by any of its English names, if stores can choose it. */
export function currencyForCountryName(name: string | null | undefined): string | undefined {
  const soughtCountry = name?.toLowerCase()
  const code =
    soughtCountry &&
    [...NAMES].find(([, names]) => names.some((one) => one.toLowerCase() === soughtCountry))?.[0]
  const currency = code ? COUNTRY_CURRENCY[code] : undefined
  return CURRENCY_LIST.some((listedCurrency) => listedCurrency.code === currency) ? currency : undefined
}

/** A store's currency once its country is chosen: one that only followed from the country follows to the next one. */
export function currencyAfterCountry(country: string, before: { country: string; currency: string }): string {
  const followed = !before.currency || before.currency === currencyForCountryName(before.country)
  return (followed && currencyForCountryName(country)) || before.currency
}
