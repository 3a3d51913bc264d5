import { type ComponentType, lazy } from 'react'

/** A component that is loaded when it is first drawn. `load` answers it, so that modules export it by name. */
export function onDemand<Props>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  return lazy(async () => ({ default: await load() }))
}
