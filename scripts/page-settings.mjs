/** What pages are built with: the canvas kit's key, and what only those who make Corvana need. */
export const PAGE_SETTINGS = ['CORVANA_CANVAS_LICENSE_KEY', 'CORVANA_INTERNAL_TOOLS']
