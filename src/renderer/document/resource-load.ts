/** Marks changes that put stored text into the editor: they are no edits and can't be undone. */
export const RESOURCE_LOAD = 'corvana:document-resource-load'
