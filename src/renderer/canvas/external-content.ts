import { AssetRecordType, type Editor, getHashForString, type TLBookmarkAsset } from 'tldraw'

/** A pasted link becomes a bookmark, titled by its host: the page may not ask the web what stands there. */
export function registerBookmarks(editor: Editor): void {
  editor.registerExternalAssetHandler('url', async ({ url }) => {
    const title = URL.canParse(url) ? new URL(url).host : url
    return AssetRecordType.create({
      id: AssetRecordType.createId(getHashForString(url)),
      props: { description: '', favicon: '', image: '', src: url, title },
      type: 'bookmark',
    }) as TLBookmarkAsset
  })
}
