import { isRecord } from './unknown-values.ts'

/** Brings together what two sides have made of the same thing. Where both changed it, `mine` stands. */
export interface Versions<Value> {
  base: Value
  mine: Value
  theirs: Value
}

/** A member without a value counts as none. What is one object isn't looked through: of two large ones that is most. */
export function isEqual(one: unknown, other: unknown): boolean {
  if (one === other) return true
  if (Array.isArray(one) && Array.isArray(other))
    return one.length === other.length && one.every((value, place) => isEqual(value, other[place]))
  if (!isRecord(one) || !isRecord(other)) return false
  for (const key in one) if (!isEqual(one[key], other[key])) return false
  for (const key in other) if (other[key] !== undefined && !(key in one)) return false
  return true
}

/** Member by member. My record itself when nothing of theirs is new. */
export function mergeMembers<Value extends object>({ base, mine, theirs }: Versions<Value>): Value {
  let isMine = true
  const entries: [string, unknown][] = []
  for (const key of new Set([...Object.keys(mine), ...Object.keys(theirs)])) {
    const ofMine = memberOf(mine, key)
    const ofTheirs = memberOf(theirs, key)
    const isTheirs = !isEqual(ofMine, ofTheirs) && isEqual(ofMine, memberOf(base, key))
    if (isTheirs) isMine = false
    const value = isTheirs ? ofTheirs : ofMine
    if (value !== undefined) entries.push([key, value])
  }
  return isMine ? mine : (Object.fromEntries(entries) as Value)
}

export function memberOf(record: object, key: string): unknown {
  return Object.hasOwn(record, key) ? record[key as keyof typeof record] : undefined
}

interface Identified {
  id: string
}

/** Item by item. What one side added stays behind the item that it was added behind. */
export function mergeLists<Item extends Identified>(
  { base, mine, theirs }: Versions<readonly Item[]>,
  mergeItem: (versions: Versions<Item>) => Item,
): Item[] {
  const [ofBase, ofMine, ofTheirs] = [base, mine, theirs].map(byId)
  const keep = ({ id }: Item): Item[] => {
    const [baseItem, myItem, theirItem] = [ofBase!.get(id), ofMine!.get(id), ofTheirs!.get(id)]
    if (myItem && theirItem)
      return [mergeItem({ base: baseItem ?? theirItem, mine: myItem, theirs: theirItem })]
    if (!baseItem) return [(myItem ?? theirItem)!]
    // Deleted by others, but not what I have written in meanwhile.
    return myItem && !isEqual(myItem, baseItem) ? [myItem] : []
  }
  return mergeOrder({ base, mine, theirs }).flatMap(keep)
}

/** All items of both sides, in the order that one of them has changed. */
export function mergeOrder<Item extends Identified>(versions: Versions<readonly Item[]>): Item[] {
  const { base, mine, theirs } = versions
  const isReordered = !isEqual(idsWithin(base, byId(mine)), idsWithin(mine, byId(base)))
  return isReordered ? interleave(mine, theirs) : interleave(theirs, mine)
}

function byId<Item extends Identified>(items: readonly Item[]): Map<string, Item> {
  return new Map(items.map(item => [item.id, item]))
}

function idsWithin(items: readonly Identified[], others: ReadonlyMap<string, unknown>): string[] {
  return items.map(({ id }) => id).filter(id => others.has(id))
}

function interleave<Item extends Identified>(items: readonly Item[], others: readonly Item[]): Item[] {
  const known = new Set(items.map(({ id }) => id))
  /** By the item that they come after. */
  const missing = new Map<string | undefined, Item[]>()
  let previous: string | undefined
  for (const item of others) {
    if (known.has(item.id)) previous = item.id
    else missing.set(previous, [...(missing.get(previous) ?? []), item])
  }
  return [
    ...(missing.get(undefined) ?? []),
    ...items.flatMap(item => [item, ...(missing.get(item.id) ?? [])]),
  ]
}
