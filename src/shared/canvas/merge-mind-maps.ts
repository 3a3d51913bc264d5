import { isEqual, mergeMembers, mergeOrder, type Versions } from '../merge-lists.ts'
import { isRecord } from '../unknown-values.ts'
import { type MindMapNode, withTopics } from './mind-map-tree.ts'
import type { PlainRecord } from './snapshot.ts'

/** One topic of a tree, with everything but what lies below it. */
interface Topic {
  fields: PlainRecord
  id: string
  parentId: string | undefined
}

type Tree = Map<string, Topic>

/**
 * Brings together what two have made of one mind map. A topic is the same one wherever either has put it; of one that both
 * have changed, mine stands, and what was changed here isn't deleted by others.
 */
export function mergeMindMaps(versions: Versions<unknown>): unknown {
  const { base, mine, theirs } = versions
  if (isEqual(mine, base)) return theirs
  if (isEqual(theirs, base) || !isRecord(base) || !isRecord(mine) || !isRecord(theirs)) return mine
  const trees = { base: topicsOf(base), mine: topicsOf(mine), theirs: topicsOf(theirs) }
  if (Object.values(trees).some(tree => tree.size === 0)) return mine

  const merged: Tree = new Map()
  for (const id of new Set([...trees.theirs.keys(), ...trees.mine.keys()])) {
    const topic = mergeTopic({
      base: trees.base.get(id),
      mine: trees.mine.get(id),
      theirs: trees.theirs.get(id),
    })
    if (topic) merged.set(id, topic)
  }
  const root = joinBranches(merged, trees)
  return withTopics(mergeMembers({ base, mine, theirs }), writeTree(merged, root, trees))
}

function topicsOf({ nodeData }: PlainRecord): Tree {
  const topics: Tree = new Map()
  const read = (node: unknown, parentId?: string) => {
    if (!isRecord(node) || typeof node.id !== 'string' || topics.has(node.id)) return
    const { children, ...fields } = node
    topics.set(node.id, { fields, id: node.id, parentId })
    if (Array.isArray(children)) for (const child of children) read(child, node.id)
  }
  read(nodeData)
  return topics
}

/** Nothing for one that is deleted. */
function mergeTopic({ base, mine, theirs }: Versions<Topic | undefined>): Topic | undefined {
  if (mine && theirs) {
    if (!base) return mine
    const fields = mergeMembers({ base: base.fields, mine: mine.fields, theirs: theirs.fields })
    return { ...(mine.parentId === base.parentId ? theirs : mine), fields }
  }
  if (!base) return mine ?? theirs
  return mine && !isEqual(mine.fields, base.fields) ? mine : undefined
}

/** Every topic gets a place below the one root, which is answered, also where what it stood below is gone. */
function joinBranches(merged: Tree, { mine, theirs }: Versions<Tree>): string {
  const [[ownRoot], [theirRoot]] = [mine.keys(), theirs.keys()].map(ids => [...ids]) as [string[], string[]]
  const root = [theirRoot!, ownRoot!].find(id => merged.has(id) && !merged.get(id)!.parentId) ?? ownRoot!
  const top = merged.get(root) ?? mine.get(root)!
  merged.set(root, { ...top, parentId: undefined })
  for (const [id, topic] of merged) {
    if (id === root) continue
    let { parentId } = topic
    while (parentId !== undefined && !merged.has(parentId))
      parentId = (mine.get(parentId) ?? theirs.get(parentId))?.parentId
    merged.set(id, { ...topic, parentId: parentId ?? root })
  }
  // Each may have moved one of two branches into the other.
  for (const [id, topic] of merged) {
    const above = new Set<string>()
    let at = topic.parentId
    for (; at !== undefined && at !== id && !above.has(at); at = merged.get(at)!.parentId) above.add(at)
    if (at === id) merged.set(id, { ...topic, parentId: root })
  }
  return root
}

function writeTree(merged: Tree, root: string, trees: Versions<Tree>): MindMapNode {
  const below = branchesOf(merged)
  const [base, mine, theirs] = [trees.base, trees.mine, trees.theirs].map(branchesOf)
  const write = (id: string): MindMapNode => {
    const topics = below.get(id) ?? []
    const here = new Set(topics.map(topic => topic.id))
    const within = (branches = new Map<string | undefined, Topic[]>()) =>
      (branches.get(id) ?? []).filter(topic => here.has(topic.id))
    const ordered = mergeOrder({ base: within(base), mine: within(mine), theirs: within(theirs) })
    return {
      ...(merged.get(id)!.fields as { id: string; topic: string }),
      children: [...new Set([...ordered, ...topics].map(topic => topic.id))].map(write),
    }
  }
  return write(root)
}

function branchesOf(tree: Tree): Map<string | undefined, Topic[]> {
  const branches = new Map<string | undefined, Topic[]>()
  for (const topic of tree.values()) {
    const siblings = branches.get(topic.parentId)
    if (siblings) siblings.push(topic)
    else branches.set(topic.parentId, [topic])
  }
  return branches
}
