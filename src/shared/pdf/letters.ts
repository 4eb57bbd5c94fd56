const segmenter = new Intl.Segmenter()

/** The letters as people count them, each with its accents. */
export const lettersOf = (text: string) => Array.from(segmenter.segment(text), ({ segment }) => segment)
