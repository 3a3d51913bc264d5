/*
 * Runs the environment filter as if on Windows: folders pass in any spelling, keys do not.
 */
import { expect, test, vi } from 'vitest'
import { localClaudeEnvironment } from './claude-environment.ts'

test('on Windows Claude gets what its programs need, in whatever case it is handed on', () => {
  const needed = { APPDATA: 'C:\\a', PATH: 'C:\\b', SYSTEMROOT: 'C:\\Windows', ComSpec: 'C:\\cmd.exe' }
  // Shadows `platform` alone; the rest still comes from the real process.
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }))
  const kept = localClaudeEnvironment({ ...needed, ANTHROPIC_API_KEY: 'key', GITHUB_TOKEN: 'token' })
  vi.unstubAllGlobals()
  expect(kept).toEqual(needed)
})
