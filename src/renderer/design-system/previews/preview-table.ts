import type { ComponentType } from 'react'

/** What entries of the catalogue show, by their names. */
export type PreviewTable = Record<string, ComponentType<{ title: string }>>
