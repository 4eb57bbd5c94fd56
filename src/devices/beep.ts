let audio: AudioContext | undefined

/** Opening the sound device takes longer than a scan may: a page that expects scans does it ahead. */
export function prepareBeep(): void {
  try {
    audio ??= new AudioContext()
  } catch {}
}

/** The tone of an accepted scan; a device without sound stays silent. */
export function beep(): void {
  prepareBeep()
  if (!audio) return
  try {
    audio.resume().catch(() => undefined)
    const tone = audio.createOscillator()
    const volume = audio.createGain()
    const { currentTime: now } = audio
    tone.type = 'sine'
    tone.frequency.value = 800
    volume.gain.setValueAtTime(0.3, now)
    volume.gain.exponentialRampToValueAtTime(0.01, now + 0.1)
    tone.connect(volume).connect(audio.destination)
    tone.start(now)
    tone.stop(now + 0.1)
  } catch {}
}
