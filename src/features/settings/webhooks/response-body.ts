function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** JSON is indented; anything else stays as it came. */
export function formatResponseBody(body: string): string {
  const json = parseJson(body)
  return json === undefined ? body : JSON.stringify(json, null, 2)
}

/** Whether a receiver says that it could not verify the signature. */
export function isSignatureMismatchResponse(body: string | null | undefined): boolean {
  if (!body) return false
  const json = parseJson(body)
  if (typeof json === 'object' && json !== null) {
    if ('signature_verified' in json && json.signature_verified === false) return true
    if ('verify_error' in json && ![null, false, ''].some((emptyValue) => emptyValue === json.verify_error))
      return true
  }
  return /signature\s*mismatch|invalid\s*signature/i.test(body)
}
