import { afterAll, vi } from 'vitest'

/** What a test has begun to load must not arrive after the last one: it would count as an error outside any test. */
afterAll(() => vi.dynamicImportSettled())
