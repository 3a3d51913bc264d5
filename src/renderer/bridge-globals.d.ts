// Brings the objects that the bridge script puts on every page's window into the pages' types.
import type {} from '../shared/bridge-api.ts'
