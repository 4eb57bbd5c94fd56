import { createContext } from 'react'

/** The id of what a row is called, which describes its buttons: "Edit" alone doesn't say what. */
export const RowTitleId = createContext<string | undefined>(undefined)
