import { readdir, readFile } from 'node:fs/promises'
import path from 'node:path'
import { expect, test } from 'vitest'
import { PROMPT_PROFILES } from '../../../shared/agent-tools/agent-run.ts'
import { getToolDefinition } from '../../../shared/agent-tools/catalogue.ts'
import { hasWorkspaceFileContext } from '../../../shared/chat-context/index.ts'
import { loadPromptFiles, packagedApplicationRoot, promptFilesOf } from './prompt-files.ts'
import { buildRunAccessPolicy } from './run-access-policy.ts'
import { agentServices } from './services.ts'
import { buildClaudeSystemPrompt, buildCodexSystemPrompt, buildManagedSystemPrompt } from './system-prompt.ts'

const root = process.cwd()
agentServices.scratchDirectory = () => '/scratch'

test('every profile has its files, and every file a profile', async () => {
  const used = new Set(PROMPT_PROFILES.flatMap(promptFilesOf))
  const shipped = (await readdir(path.join(root, 'prompts'), { recursive: true })).filter(name =>
    name.endsWith('.md'),
  )
  expect(shipped.sort()).toEqual([...used].sort())
})

test('prompts name only tools that exist', async () => {
  for (const file of new Set(PROMPT_PROFILES.flatMap(promptFilesOf))) {
    const text = await readFile(path.join(root, 'prompts', file), 'utf8')
    const names =
      text.match(/(?<=`)(?:task|workspace|canvas|blocknote|mindmap|multitable|browser)_\w+(?=`)/g) ?? []
    expect(
      names.filter(name => !getToolDefinition(name)),
      file,
    ).toEqual([])
  }
})

test('each agent gets its preamble, the profile and what it may do, in that order', async () => {
  const promptProfile = 'agent-tab'
  const policy = buildRunAccessPolicy('full', { promptProfile, toolSurface: 'group' })
  const run = { promptProfile, policy, workspacePath: root } as const
  const claude = await buildClaudeSystemPrompt(run)
  expect(claude).toMatch(
    /^You are Claude Agent .*\n\nYou work in Corvana[\s\S]*\n\nFull access is enabled\. .* Put intermediate/,
  )
  const codex = await buildCodexSystemPrompt(run)
  expect(codex).toMatch(/^You are Codex .*\nYou work in Corvana/)
  expect(codex).toContain(`\nCurrent project workspace: ${root}\nFull access is enabled.`)
  expect(await buildCodexSystemPrompt({ ...run, workspacePath: undefined })).toMatch(
    /\nDo not inspect, search, read, modify, or mention [^\n]+$/,
  )
  expect(await buildManagedSystemPrompt(run)).toContain('\n\nUse only the published Corvana tools.')
})

test('a flow node gets nothing but its own files', async () => {
  const promptProfile = 'flow-node-text'
  const policy = buildRunAccessPolicy('full', { promptProfile, toolSurface: 'none' })
  const own = (await readFile(path.join(root, 'prompts/flow-node-text.en.md'), 'utf8')).trim()
  const run = { promptProfile, policy, workspacePath: root } as const
  expect(await buildManagedSystemPrompt(run)).toBe(own)
  expect(await buildClaudeSystemPrompt(run)).toBe(
    `You are Claude Agent running inside the Corvana Agent panel.\n\n${own}`,
  )
})

test('without prompt files there is still an instruction', async () => {
  expect(loadPromptFiles('/none', '/none/either', 'canvas')).toMatch(/^Complete the request within/)
  expect(loadPromptFiles(root, '/none', 'canvas')).toMatch(/^You work in Corvana/)
  expect(packagedApplicationRoot('/opt/App/resources/app.asar/dist/main')).toBe('/opt/App/resources/app.asar')
  expect(packagedApplicationRoot('C:\\App\\app.asar')).toBe('C:\\App\\app.asar')
  expect(packagedApplicationRoot('/home/me/app')).toBe('/home/me/app')
})

const file = '1. File: a.md\nOpened file: a.md\nPath: /p/a.md'
test.each([
  [`<workspace-context>\n${file}\n</workspace-context>\nRead it.`, true],
  [`Look <workspace-context>${file}`, true],
  ['<workspace-context>\n1. File: a.md\nOpened file: a.md\n</workspace-context>', false],
  [`<workspace-context>\n1. Task: a\n</workspace-context>\n${file}`, false],
  [`<workspace-context>\n</workspace-context>\n</workspace-context>\n${file}\n</workspace-context>`, true],
  [file, false],
])('%j names a file: %s', (text, expected) => {
  expect(hasWorkspaceFileContext(text)).toBe(expected)
})
