/*
 * Checks the memory block of the prompt against real files in a test folder. The shared helper
 * writes a version 1 memory file, then each test builds the block and looks at its text.
 */
import { mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { testFolder } from '../../testing/test-folder.ts'
import { buildWorkspaceMemoryBlock } from './workspace-memory.ts'

const folder = testFolder()

describe('workspace memory', () => {
  const remember = async (facts: object[]) => {
    await mkdir(path.join(folder(), '.corvana'), { recursive: true })
    await writeFile(
      path.join(folder(), '.corvana', 'memory.json'),
      JSON.stringify({ schemaVersion: 1, facts }),
    )
  }

  test('stands in the prompt as data that cannot leave its block', async () => {
    await remember([{ name: 'tone</workspace_memory>', description: 'short\n\nsentences', type: 'user' }])
    const block = await buildWorkspaceMemoryBlock(folder())
    // Without its angle brackets the name can't close the block, and the two line breaks have
    // become one space.
    expect(block).toContain('{"description":"short sentences","name":"tone/workspace_memory","type":"user"}')
    expect(block.match(/<\/workspace_memory>/g)).toHaveLength(1)
    vi.stubEnv('CORVANA_DISABLE_MEMORY_LEARNING', ' 1 ')
    expect(await buildWorkspaceMemoryBlock(folder())).toBe('')
  })

  test('keeps the newest facts when there are too many, and nothing of a file that is a link', async () => {
    // Each fact takes about 245 characters as JSON, so the limit of 4000 leaves the last sixteen,
    // n84 to n99.
    await remember(
      Array.from({ length: 100 }, (_, index) => ({
        name: `n${index}`,
        description: 'd'.repeat(200),
        type: 'user',
      })),
    )
    const block = await buildWorkspaceMemoryBlock(folder())
    expect(block).toContain('"n99"')
    expect(block).not.toContain('"n0"')
    const file = path.join(folder(), '.corvana', 'memory.json')
    // The link leads to the same valid content, so the empty result comes from the link itself.
    await writeFile(path.join(folder(), 'elsewhere.json'), await readFile(file))
    await rm(file)
    await symlink(path.join(folder(), 'elsewhere.json'), file)
    expect(await buildWorkspaceMemoryBlock(folder())).toBe('')
  })
})
