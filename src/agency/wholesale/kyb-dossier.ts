import * as z from 'zod'

/** By requirement: a text, or for a document one storage key or a list of them. */
export const dossierSchema = z.record(z.string(), z.json())

export type KybDossier = z.output<typeof dossierSchema>

export const isFilled = (value: unknown) =>
  Array.isArray(value) ? value.length > 0 : String(value ?? '').trim() !== ''

export const documentKeys = (value: unknown): string[] => [value].flat().filter(isFilled).map(String)

/** A list grows; a single key is replaced. */
export const withDocument = (value: KybDossier[string] | undefined, key: string) =>
  Array.isArray(value) ? [...value, key] : key

/** The labels of what a refusal names as missing; null for any other failure. */
export function missingLabels(
  message: string,
  requirements: { key: string; label: string }[],
): string | null {
  const keys = /^dossier_incomplete[^:]*:([^:]*)/.exec(message)?.[1]?.trim().split(',')
  return keys?.map((key) => requirements.find((one) => one.key === key)?.label ?? key).join(', ') ?? null
}
