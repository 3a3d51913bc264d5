import type { BlockMaker, BlockSchemaSource } from '../blocks/block-record.ts'
import type { DocumentLexer } from './document-lexer.ts'

/** What every part of one reading needs. */
export interface ReaderContext {
  lexer: DocumentLexer
  make: BlockMaker
  source: BlockSchemaSource
}
