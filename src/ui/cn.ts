import { type ClassValue, clsx } from 'clsx'
import { twMerge } from 'tailwind-merge'

/** Joins class names; a later one replaces an earlier one that sets the same thing. */
export function cn(...classes: ClassValue[]): string {
  return twMerge(clsx(classes))
}
