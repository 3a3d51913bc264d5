import regular from '@fontsource/noto-sans-sc/files/noto-sans-sc-chinese-simplified-400-normal.woff2?url'
import bold from '@fontsource/noto-sans-sc/files/noto-sans-sc-chinese-simplified-700-normal.woff2?url'

/** By their weight. They are large, and loaded for the first Chinese text that is printed. */
export const PRINT_FONT_FILES = { 400: regular, 700: bold }
