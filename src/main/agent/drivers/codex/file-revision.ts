import { readFileSync, statSync } from 'node:fs'
import path from 'node:path'
import { isNotFound } from '../../../base/file-errors.ts'
import { homeOf } from '../../../base/login-shell.ts'

/**
 * A text that changes with the file. Null when that can't be told, which counts as no change. Read without waiting, so
 * that nothing happens between the look and what follows from it.
 */
export function fileRevision(file: string): string | null {
  try {
    const { dev, ino, size, mtimeNs, ctimeNs } = statSync(file, { bigint: true })
    return [file, dev, ino, size, mtimeNs, ctimeNs].join(':')
  } catch (error) {
    return isNotFound(error) ? `${file}:missing` : null
  }
}

/** Changes whenever the user signs in or out of Codex. */
export function signInRevision(environment: Record<string, string>): string | null {
  return fileRevision(signInFile(environment))
}

export function isSignedInByKey(environment: Record<string, string>): boolean {
  try {
    const { OPENAI_API_KEY: key, tokens } = JSON.parse(readFileSync(signInFile(environment), 'utf8'))
    return typeof key === 'string' && key !== '' && !tokens
  } catch {
    return false
  }
}

function signInFile(environment: Record<string, string>): string {
  const codexHome = environment.CODEX_HOME?.trim() || path.join(homeOf(environment), '.codex')
  return path.join(codexHome, 'auth.json')
}
