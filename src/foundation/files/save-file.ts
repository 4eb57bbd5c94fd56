/** Without it, spreadsheets read "Crème" in a CSV file as "CrÃ¨me", and write that back. */
const BYTE_ORDER_MARK = '\uFEFF'

/** Downloads a file. */
export function saveFile(file: File): void {
  const isCsv = file.type.startsWith('text/csv')
  const address = URL.createObjectURL(isCsv ? new Blob([BYTE_ORDER_MARK, file], { type: file.type }) : file)
  const link = document.createElement('a')
  link.href = address
  link.download = file.name
  link.click()
  URL.revokeObjectURL(address)
}
