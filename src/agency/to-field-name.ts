/** The key under which values are stored: "Size (cm)" gives "size_cm". */
export const toFieldName = (label: string) =>
  label
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
