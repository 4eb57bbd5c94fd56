/** Anything shorter is no secret, and hiding it would garble the text. */
const MIN_HIDDEN_LENGTH = 4

/** Searches only the original text: replacing secrets in turn would also find them in each other's replacement. */
export function hideSecrets(text: string, secrets: string[], mark = '[secret]'): string {
  const covered = new Uint8Array(text.length)
  for (const secret of new Set(secrets.filter(({ length }) => length >= MIN_HIDDEN_LENGTH))) {
    for (let at = text.indexOf(secret); at >= 0; at = text.indexOf(secret, at + secret.length))
      covered.fill(1, at, at + secret.length)
  }
  let result = ''
  for (let from = 0; from >= 0; ) {
    const start = covered.indexOf(1, from)
    if (start < 0) return result + text.slice(from)
    result += text.slice(from, start) + mark
    from = covered.indexOf(0, start)
  }
  return result
}
