/**
 * React copies a field's text into its `defaultValue` at each letter. The browser takes that for somebody else's change, and
 * undo would then take back letter by letter what was typed in one go. As long as one writes in a field, it is left out, as
 * React itself does for numbers.
 */
export function undoTypedWordsTogether(): void {
  for (const { prototype } of [HTMLInputElement, HTMLTextAreaElement]) {
    const property = Object.getOwnPropertyDescriptor(prototype, 'defaultValue')!
    Object.defineProperty(prototype, 'defaultValue', {
      ...property,
      set(this: HTMLInputElement | HTMLTextAreaElement, text: string) {
        if (this !== this.ownerDocument.activeElement) property.set!.call(this, text)
      },
    })
  }
}
