/**
 * Turns structured-cloneable values into text and back. Node and the page run this same function (the page gets
 * its source), so it may use nothing from outside itself.
 */
export function createValueCodec() {
  // Marks a plain object that stands for something JSON can't hold. `undefined` becomes
  // `{"$corvana":"undefined"}`, as JSON drops the empty `value`.
  const TAG = '$corvana'
  type Tagged = Record<string, unknown>
  const tag = (kind: string, value?: unknown): Tagged => ({ [TAG]: kind, value })
  const typedArrays: Record<string, new (buffer: ArrayBuffer) => ArrayBufferView> = {
    Int8Array,
    Uint8Array,
    Uint8ClampedArray,
    Int16Array,
    Uint16Array,
    Int32Array,
    Uint32Array,
    Float32Array,
    Float64Array,
    BigInt64Array,
    BigUint64Array,
    DataView,
  }
  // Offset and length matter: a view may cover only part of its buffer, and the rest must not go
  // along.
  const toBase64 = (bytes: Uint8Array): string =>
    typeof Buffer === 'function'
      ? Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
      : (bytes as unknown as { toBase64(): string }).toBase64()
  // The copy gives the bytes a buffer of their own. A small Node `Buffer` may lie within a shared
  // pool, and `unpack` hands on the whole `.buffer`.
  const fromBase64 = (text: string): Uint8Array<ArrayBuffer> =>
    typeof Buffer === 'function'
      ? new Uint8Array(Buffer.from(text, 'base64'))
      : (Uint8Array as unknown as { fromBase64(text: string): Uint8Array<ArrayBuffer> }).fromBase64(text)

  const pack = (value: unknown): unknown => {
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value
    if (value === undefined) return tag('undefined')
    // JSON would write NaN and the infinities as `null` and -0 as `0`, so these travel as strings
    // that `Number` reads back.
    if (typeof value === 'number') {
      return Number.isFinite(value) && !Object.is(value, -0)
        ? value
        : tag('number', Object.is(value, -0) ? '-0' : `${value}`)
    }
    if (typeof value === 'bigint') return tag('bigint', `${value}`)
    if (typeof value === 'function' || typeof value === 'symbol') {
      throw new Error('An object could not be cloned.')
    }
    if (Array.isArray(value)) return value.map(pack)
    if (value instanceof Date) return tag('Date', value.getTime())
    if (value instanceof RegExp) return tag('RegExp', [value.source, value.flags])
    if (value instanceof Map) return tag('Map', [...value].map(pack))
    if (value instanceof Set) return tag('Set', [...value].map(pack))
    if (value instanceof Error) return tag('Error', [value.name, value.message, value.stack])
    if (value instanceof ArrayBuffer) return tag('ArrayBuffer', toBase64(new Uint8Array(value)))
    if (ArrayBuffer.isView(value)) {
      // `[object Float32Array]` is cut to `Float32Array`, the key that `unpack` looks up in
      // `typedArrays`. A Node `Buffer` gives `Uint8Array` and comes back as one.
      const kind = Object.prototype.toString.call(value).slice(8, -1)
      return tag(kind, toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)))
    }
    if (value instanceof Promise || value instanceof WeakMap)
      throw new Error('An object could not be cloned.')
    // Only own enumerable string keys are kept, so an instance of a class arrives as a plain
    // object.
    const packed: Tagged = {}
    for (const key of Object.keys(value)) packed[key] = pack((value as Tagged)[key])
    // An object with a key like the tag would be misread as a tagged one, so it goes as entries:
    // `{$corvana: 1}` becomes `{$corvana: 'Object', value: [['$corvana', 1]]}`.
    return TAG in packed ? tag('Object', Object.entries(packed)) : packed
  }

  const unpack = (value: unknown): unknown => {
    if (value === null || typeof value !== 'object') return value
    if (Array.isArray(value)) return value.map(unpack)
    const fields = value as Tagged
    if (!(TAG in fields)) {
      // Filled in place, which harms nobody: `JSON.parse` has just made these objects.
      for (const key of Object.keys(fields)) fields[key] = unpack(fields[key])
      return fields
    }
    const kind = fields[TAG] as string
    const inner = fields.value
    switch (kind) {
      case 'undefined':
        return undefined
      case 'number':
        return Number(inner)
      case 'bigint':
        return BigInt(inner as string)
      case 'Date':
        return new Date(inner as number)
      case 'RegExp':
        return new RegExp(...(inner as [string, string]))
      case 'Map':
        // The entries were packed one by one, so keys and values are restored before the map is
        // built.
        return new Map(unpack(inner) as [unknown, unknown][])
      case 'Set':
        return new Set(unpack(inner) as unknown[])
      case 'Error': {
        const [name, message, stack] = inner as [string, string, string | undefined]
        return Object.assign(new Error(message), { name, stack })
      }
      case 'ArrayBuffer':
        return fromBase64(inner as string).buffer
      case 'Object':
        // Only the values are unpacked. Passing the rebuilt object to `unpack` would take its own
        // key for a tag.
        return Object.fromEntries((inner as [string, unknown][]).map(([key, entry]) => [key, unpack(entry)]))
      default: {
        const View = typedArrays[kind]
        if (!View) throw new Error(`No value of kind ${kind} can be read`)
        // The view spans the whole buffer, so its length follows from the bytes: 16 of them make a
        // `Float64Array` of 2.
        return new View(fromBase64(inner as string).buffer)
      }
    }
  }

  return {
    encode: (value: unknown): string => JSON.stringify(pack(value)),
    decode: (text: string): unknown => unpack(JSON.parse(text)),
  }
}
