/*
 * Checks the account API's answers and derives the TypeScript types from the same schemas, so the
 * two can't drift apart. A single value that doesn't fit fails the whole answer. Lists pass
 * through one helper that caps their length and turns null into an empty array, so code behind the
 * parser needs no null check for them.
 */
import { z } from 'zod'

/** What the account API answers. */

export const CloudIdSchema = z.string().regex(/^[\w-]{1,128}$/)

/** The API writes an empty list as null. */
const list = <Item extends z.ZodType>(item: Item, limit: number) =>
  z
    .array(item)
    .max(limit)
    .nullable()
    .transform(items => items ?? [])

export const CREDIT_BALANCE_SCHEMA = z.object({
  balance: z.number(),
  by_type: z.record(z.string(), z.number()),
  next_expiry: z.object({ amount: z.number(), expires_at: z.string() }).optional(),
})

/**
 * The cap rejects and doesn't cut: 200 entries pass, 201 fail the answer.
 */
export const CREDIT_ENTRIES_SCHEMA = z.object({
  entries: list(
    z.object({
      balance_after: z.number(),
      created_at: z.string(),
      delta: z.number(),
      entry_id: CloudIdSchema,
      entry_type: z.string(),
      reason: z.string(),
      ref_id: z.string(),
      ref_type: z.string(),
    }),
    200,
  ),
  next_cursor: z.string().optional(),
})

/**
 * Null is a valid answer as a whole, so users of Subscription have to handle it.
 */
export const SUBSCRIPTION_SCHEMA = z
  .object({
    stripe_price_id: CloudIdSchema,
    status: z.string(),
    current_period_end: z.string().nullable().optional(),
  })
  .nullable()

/**
 * A price of 0 cents is accepted, but a product must bring at least one credit.
 */
export const CREDIT_PRODUCTS_SCHEMA = z.object({
  products: list(
    z.object({
      amount_cents: z.int().nonnegative(),
      credit_type: z.enum(['purchased', 'gifted']),
      credits: z.int().positive(),
      currency: z.string().regex(/^[A-Za-z]{3}$/),
      expiry_days: z.int().nonnegative().optional(),
      kind: z.enum(['credit_pack', 'subscription_plan']),
      name: z.string().min(1).max(256),
      period: z.enum(['month', 'year']).optional(),
      stripe_price_id: CloudIdSchema,
    }),
    100,
  ),
})

/**
 * Zero is allowed, a negative price is not.
 */
const price = z.number().nonnegative()

/**
 * A model name has 1 to 128 characters and starts with a letter or digit: "a/b:c" passes, "-a"
 * doesn't.
 */
export const CLOUD_MODELS_SCHEMA = z.object({
  models: list(
    z.object({
      model: z.string().regex(/^[A-Za-z0-9][\w.:@[\]/-]{0,127}$/),
      protocol: z.enum(['openai-completions', 'anthropic-messages']),
      input_credits_per_mtok: price,
      output_credits_per_mtok: price,
      cache_read_credits_per_mtok: price,
      cache_write_credits_per_mtok: price,
    }),
    100,
  ),
})

/**
 * Payment and crediting are told apart: an order may be paid while its credit_status is still
 * pending.
 */
export const ORDER_STATUS_SCHEMA = z.object({
  purchase_id: CloudIdSchema,
  status: z.enum(['pending', 'paid', 'expired', 'failed']),
  credit_status: z.enum(['pending', 'fulfilled', 'not_applicable']),
  credits: z.number(),
  credit_entry_id: z.string().nullable().optional(),
  credited_at: z.string().nullable().optional(),
  paid_at: z.string().nullable().optional(),
})

export const CREATE_ORDER_RESPONSE_SCHEMA = z.object({ checkout_url: z.url(), purchase_id: CloudIdSchema })

export const PORTAL_SCHEMA = z.object({ portal_url: z.url() })

export type CreditBalance = z.infer<typeof CREDIT_BALANCE_SCHEMA>
export type CreditEntries = z.infer<typeof CREDIT_ENTRIES_SCHEMA>
export type Subscription = z.infer<typeof SUBSCRIPTION_SCHEMA>
/**
 * The bare list, in which null has already become an empty array.
 */
export type CloudModels = z.infer<typeof CLOUD_MODELS_SCHEMA>['models']
export type Order = z.infer<typeof ORDER_STATUS_SCHEMA>
export type NewOrder = z.infer<typeof CREATE_ORDER_RESPONSE_SCHEMA>
