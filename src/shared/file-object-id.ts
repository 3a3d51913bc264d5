/** Stands for a file in usage data, which must not learn its name. */
export function fileObjectId(filePath: string): string {
  let hash = 0
  for (let index = 0; index < filePath.length; index++)
    hash = (hash * 31 + filePath.charCodeAt(index)) % 2_147_483_647
  return `file-${hash.toString(16).padStart(8, '0')}`
}
