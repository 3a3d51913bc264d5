/** Lengths that the looks in `mind-map.css` and the rules beside it share. */

/** Between a topic and those below it. */
export const MIND_MAP_DEFAULT_NODE_GAP = 52
/** A branch begins that far from its topic: the buttons stand there. */
export const MIND_MAP_CONTROL_OFFSET = 15
