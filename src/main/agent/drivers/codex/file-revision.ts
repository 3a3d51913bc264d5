import { statSync } from 'node:fs'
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
  const codexHome = environment.CODEX_HOME?.trim() || path.join(homeOf(environment), '.codex')
  return fileRevision(path.join(codexHome, 'auth.json'))
}
