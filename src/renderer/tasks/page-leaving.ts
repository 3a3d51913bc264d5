/*
 * A web page may hold what somebody has written there. Only the browser, which has the pages, can ask it, and what
 * closes Tasks doesn't know the browser.
 */

let ask: (tabId: string) => Promise<boolean> = async () => true

/** Whether the Task's page goes, which may ask its user first. Also true where there is no page. */
export const leavesPage = (tabId: string): Promise<boolean> => ask(tabId)

export function answerPageLeaving(answer: typeof ask): () => void {
  ask = answer
  return () => {
    ask = async () => true
  }
}
