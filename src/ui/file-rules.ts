/**
 * Decides which chosen or dropped files are taken, by kind, size and number. Each file is tested
 * alone first; the limit to one file applies only to those that pass.
 */
export interface FileRules {
  accept: string
  maxBytes?: number
  multiple: boolean
}

function isAccepted(file: File, accept: string): boolean {
  const kinds = accept
    .toLowerCase()
    .split(',')
    .map((kind) => kind.trim())
    .filter(Boolean)
  const name = file.name.toLowerCase()
  const type = file.type.toLowerCase()
  return (
    kinds.length === 0 ||
    kinds.some((kind) => {
      if (kind.startsWith('.')) return name.endsWith(kind)
      return kind.endsWith('/*') ? type.startsWith(kind.slice(0, -1)) : type === kind
    })
  )
}

/** Parts the files that may be taken from the others, with words for the first one refused. */
export function acceptFiles(files: readonly File[], rules: FileRules): { files: File[]; refusal: string } {
  const refuse = (file: File): string => {
    if (!isAccepted(file, rules.accept)) return `${file.name} is not of a kind that can be used here.`
    if (rules.maxBytes !== undefined && file.size > rules.maxBytes) {
      // One decimal: 1572864 bytes read as 1.5 MB.
      const megabytes = Math.round((rules.maxBytes / 1024 / 1024) * 10) / 10
      return `${file.name} is larger than ${megabytes} MB.`
    }
    return ''
  }
  const accepted = files.filter((file) => refuse(file) === '')
  const refusal = files.map(refuse).find(Boolean) ?? ''
  // One good file among refused ones is still taken, and the refusal is reported beside it.
  if (rules.multiple || accepted.length <= 1) return { files: accepted, refusal }
  return { files: accepted.slice(0, 1), refusal: 'Only one file can be chosen here: the first was taken.' }
}
