/** Where Command takes the place of Control. */
export const isMac = /Mac|iPhone|iPad/.test(navigator.platform)
