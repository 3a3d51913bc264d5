import { z } from 'zod'

/** Ids, names and options are read without surrounding white space and are never empty. */
export const idText = z.string().trim().min(1)
