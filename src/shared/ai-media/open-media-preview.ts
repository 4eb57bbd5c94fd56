/** Shows a result in a new tab. Browsers refuse to open a `data:` URL, so that goes through a blob. */
export function openMediaPreview(url: string): void {
  const open = (address: string) => window.open(address, '_blank', 'noopener,noreferrer')
  const [, type, base64] = url.match(/^data:([^;,]*)[^,]*,(.*)$/s) ?? []
  if (base64 === undefined) return void open(url)
  try {
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
    const address = URL.createObjectURL(new Blob([bytes], { type: type || 'image/png' }))
    open(address)
    setTimeout(() => URL.revokeObjectURL(address), 60_000)
  } catch {
    open(url)
  }
}
