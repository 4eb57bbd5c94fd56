const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']
const SPREADSHEET_DATE = /^\d{1,2}-[a-z]{3}$/

/** The day and month that a spreadsheet sees in codes such as "1-2" and "MAR-10", which it writes as "1-Feb" and "10-Mar". */
function dateIn(code: string): string | undefined {
  const [first = 0, second = 0, ...others] = code
    .split(/[-/ ]|(?<=^[a-z]{3})(?=\d)/)
    .map((part) => MONTHS.indexOf(part) + 1 || (/^\d{1,2}$/.test(part) ? Number(part) : 0))
  const [month, day] = [Math.min(first, second), Math.max(first, second)]
  return month > 0 && month <= 12 && day <= 31 && others.length === 0 ? `${month}-${day}` : undefined
}

const SPREADSHEET_MONTH = /^[a-z]{3}-\d\d$/

/** The month and year that it sees in "04-2345" and "12-50", which it writes as "Apr-45" and "Dec-50". */
function monthIn(code: string): string | undefined {
  const [, month, year] = /^(\d{1,2})[-/](?:19|[2-9]\d)?(\d\d)$/.exec(code) ?? []
  const name = MONTHS[Number(month) - 1]
  return name && `${name}-${year}`
}

const SPREADSHEET_NUMBER = /^\d\.\d\de\+\d\d$/

/** The number that it sees in "7E10", which it writes as "7.00E+10". */
const numberIn = (code: string) =>
  /^\d+e\d{1,2}$/.test(code)
    ? Number(code)
        .toExponential(2)
        .replace(/\+(?=\d$)/, '+0')
    : undefined

const ENDS_IN_MONTH = /\D(0?[1-9]|1[0-2])$/

/** What spreadsheets see in a text, in lower case. "12-14" is a day in America, and a month elsewhere. */
export const valuesSeenIn = (text: string): string[] =>
  [dateIn(text), ENDS_IN_MONTH.test(text) ? undefined : monthIn(text), numberIn(text)].filter(
    (value) => value !== undefined,
  )

/** What a spreadsheet may have written into a cell in place of a text, in lower case. */
export const writtenValue = (cell: string): string | undefined =>
  SPREADSHEET_DATE.test(cell)
    ? dateIn(cell)
    : (SPREADSHEET_MONTH.exec(cell) ?? SPREADSHEET_NUMBER.exec(cell.replace(',', '.')))?.[0]
