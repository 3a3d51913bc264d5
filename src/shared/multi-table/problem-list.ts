export interface TableProblem {
  message: string
  path: PropertyKey[]
}

/** What a check found wrong, in the order found. */
export class ProblemList {
  readonly found: TableProblem[] = []

  add(message: string, ...path: PropertyKey[]): void {
    this.found.push({ message, path })
  }
}
