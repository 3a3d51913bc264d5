import { type ChildProcess, spawn } from 'node:child_process'

/**
 * Ends the agents when the application can't any more, because it was killed: they would go on unseen, with full access.
 * A small shell holds the other end of a pipe, which the system closes with the application. It knows the process groups
 * that run at the moment, so that no number is kept until it may be somebody else's. Windows has no process groups.
 */
const SCRIPT = `
while read -r change group; do
  for known; do
    shift
    [ "$known" = "$group" ] || set -- "$@" "$known"
  done
  [ "$change" = + ] && set -- "$@" "$group"
done
for group; do kill -s KILL -- "-$group" 2>/dev/null; done`

const groups = new Set<number>()
let shell: ChildProcess | undefined

export function endWithApplication(group: number): void {
  if (process.platform === 'win32') return
  groups.add(group)
  if (shell) tell('+', group)
  else start()
}

export function hasEnded(group: number): void {
  if (groups.delete(group)) tell('-', group)
}

function tell(change: '+' | '-', group: number): void {
  shell?.stdin?.write(`${change} ${group}\n`)
}

function start(): void {
  // In a group of its own: what ends the application from the terminal must not end this first.
  const started = spawn('/bin/sh', ['-c', SCRIPT], {
    detached: true,
    env: {},
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  shell = started
  const gone = () => {
    if (shell === started) shell = undefined
  }
  started.on('error', gone).on('exit', gone)
  started.stdin.on('error', gone)
  // It waits for this process, and not the other way round.
  started.unref()
  ;(started.stdin as unknown as { unref(): void }).unref()
  for (const group of groups) tell('+', group)
}
