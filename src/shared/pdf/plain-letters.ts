const KNOWN = /[ -~\u00a0-\u00ff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ\n]/

/** A text as the fonts that every PDF reader brings can show it: letters lose marks unknown there, the rest becomes "?". */
export function inPlainLetters(text: string): string {
  return Array.from(text.normalize('NFC'), (sign) => {
    const bare = KNOWN.test(sign) ? sign : sign.normalize('NFD').charAt(0)
    return KNOWN.test(bare) ? bare : '?'
  }).join('')
}
