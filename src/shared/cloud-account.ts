import { z } from 'zod'

/** The user of a Corvana Cloud account, as the application stores and shows it. */
export const CloudUserSchema = z.object({
  email: z.email(),
  emailVerified: z.boolean(),
  id: z.string().min(1),
  image: z.url().nullable(),
  name: z.string().min(1).nullable(),
})
export type CloudUser = z.infer<typeof CloudUserSchema>

export type AuthState = { status: 'signed-out' } | { status: 'authenticated'; user: CloudUser }

/** `sign-up` opens the same page of the browser on its registration. */
export const SIGN_IN_INTENTS = ['sign-in', 'sign-up'] as const
export type SignInIntent = (typeof SIGN_IN_INTENTS)[number]

/** How long the browser has to finish a sign-out that the application began. */
export const BROWSER_SIGN_OUT_LIMIT_MS = 10 * 60 * 1000
