import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { PromptProfile } from '../../../shared/agent-tools/agent-run.ts'
import { isNotFound } from '../../base/file-errors.ts'
import { isFlowNodeProfile } from './run-access-policy.ts'

const WITHOUT_PROMPT_FILES =
  'Complete the request within the current task boundary; if the current capabilities are insufficient, say so honestly.'

const COMMON_FILE = 'common-agent.en.md'
const PROFILE_FILES: Record<PromptProfile, readonly string[]> = {
  'agent-tab': ['agent-tab.en.md'],
  blocknote: ['blocknote-agent.en.md'],
  canvas: ['canvas-agent.en.md'],
  design: ['design-agent.en.md'],
  'flow-node-component': [
    'flow-node-component.en.md',
    ...['design-tokens', 'styling', 'forms', 'composition', 'base-vs-radix', 'icons', 'chat'].map(
      rule => `flow-node-component/rules/${rule}.en.md`,
    ),
  ],
  'flow-node-text': ['flow-node-text.en.md'],
  mindmap: ['mindmap-agent.en.md'],
  multitable: ['multitable-agent.en.md'],
}

/** A profile's own file with its rules; the common file comes first except where a profile is complete in itself. */
export function promptFilesOf(profile: PromptProfile): readonly string[] {
  return isFlowNodeProfile(profile) ? PROFILE_FILES[profile] : [COMMON_FILE, ...PROFILE_FILES[profile]]
}

/**
 * The instructions of a profile. They are read anew for every run, and never keep a run from starting. These are a few
 * kilobytes beside the program: reading them in the background takes several times as long, and the user waits for it.
 */
export function loadPromptFiles(
  applicationPath: string,
  fallbackRoot: string,
  profile: PromptProfile,
): string {
  try {
    for (const root of [fallbackRoot, applicationPath]) {
      const files = promptFilesOf(profile).map(file => readPrompt(path.join(root, 'prompts', file)))
      const text = joinPrompts(files)
      if (text) return text
    }
  } catch (error) {
    console.warn('Agent prompt files could not be read:', error)
  }
  return WITHOUT_PROMPT_FILES
}

export function joinPrompts(parts: readonly string[], separator = '\n\n'): string {
  return parts.filter(part => part !== '').join(separator)
}

function readPrompt(file: string): string {
  try {
    return readFileSync(file, 'utf8').trim()
  } catch (error) {
    if (isNotFound(error)) return ''
    throw error
  }
}

/** In a packaged application the unpacked files lie beside the archive that the path leads into. */
export function packagedApplicationRoot(applicationPath: string): string {
  const parts = applicationPath.split(/(?<=[\\/])/)
  const archive = parts.findIndex(part => part.replace(/[\\/]$/, '') === 'app.asar')
  return archive === -1
    ? applicationPath
    : parts
        .slice(0, archive + 1)
        .join('')
        .replace(/[\\/]$/, '')
}
