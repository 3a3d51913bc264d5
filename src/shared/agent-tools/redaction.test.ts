import { describe, expect, test } from 'vitest'
import {
  isSensitiveToolValue,
  redactSensitiveText,
  SENSITIVE_OUTPUT_PLACEHOLDER,
  sanitizeToolValue,
} from './redaction.ts'

describe('text', () => {
  const key = `sk-ant-${'a1'.repeat(12)}`
  test.each([
    [
      '-----BEGIN RSA PRIVATE KEY-----\nabc\n-----END RSA PRIVATE KEY-----\nrest',
      '[redacted private key]\nrest',
    ],
    ['-----BEGIN PRIVATE KEY-----\nabc', '[redacted private key]'],
    ['git clone https://me:pa@ss@host.org/a.git', 'git clone https://[redacted]@host.org/a.git'],
    [
      'curl -H "Authorization: Bearer abc.def" https://a.b',
      'curl -H "Authorization: [redacted]" https://a.b',
    ],
    ['{"Authorization":"Basic YTpi","a":1}', '{"Authorization":"[redacted]","a":1}'],
    ['Authorization: Digest username="me", response="123"\nHost: a', 'Authorization: [redacted]\nHost: a'],
    ['Cookie: a=1; b=2\nHost: a', 'Cookie: [redacted]\nHost: a'],
    ['export MY_API_KEY=abc PATH=/bin', 'export MY_API_KEY=[redacted] PATH=/bin'],
    ['{"db.password": "it\\"s", "user": "me"}', '{"db.password": "[redacted]", "user": "me"}'],
    ['tool --access-key abc --out file', 'tool --access-key [redacted] --out file'],
    ['https://a.b/?token=abc&page=2', 'https://a.b/?token=[redacted]&page=2'],
    ['curl -u me:secret https://a.b\nsort -u names', 'curl -u [redacted] https://a.b\nsort -u names'],
    [`the key ${key} and ghp_${'a'.repeat(36)}`, 'the key [redacted] and [redacted]'],
    ['See https://host.org/a@b and mail me@host.org: a risk-free task.', undefined],
  ])('%s', (text, expected) => {
    expect(redactSensitiveText(text)).toBe(expected ?? text)
    expect(redactSensitiveText(redactSensitiveText(text))).toBe(expected ?? text)
  })

  test.each([
    'a'.repeat(1_000_000),
    'a.'.repeat(500_000),
    'curl '.repeat(200_000),
    '-----BEGIN PRIVATE KEY-----'.repeat(20_000),
    'a://'.repeat(250_000),
    'authorization '.repeat(70_000),
    '"'.repeat(500_000),
    '-u '.repeat(300_000),
    'a='.repeat(400_000),
    'token='.repeat(150_000),
  ])('a long text of one kind takes no longer than any other (%#)', text => {
    const start = process.cpuUsage()
    redactSensitiveText(text)
    // Microseconds of this process, whatever else the machine does.
    expect(process.cpuUsage(start).user).toBeLessThan(1_000_000)
  })
})

test.each<[unknown, boolean]>([
  [{ command: 'ls -la' }, false],
  [{ command: 'cat .env' }, true],
  [{ command: 'cat .env.example' }, false],
  [{ file_path: '/home/me/.ssh/id_ed25519' }, true],
  [{ command: ['psql', 'postgres://me:pw@db/x'] }, true],
  [{ env: [{ name: 'API_KEY', value: 'x' }] }, true],
  [{ headers: [['x-api-key', 'x']] }, true],
  [{ nested: { accessToken: 'x' } }, true],
  [Array(5000).fill(1), true],
  ['plain text', false],
])('%j can hold secrets: %s', (value, sensitive) => {
  expect(isSensitiveToolValue(value)).toBe(sensitive)
})

test('stored tool values are clean, whole or cut, and of their own kind', () => {
  const nested = { name: 'API_KEY', value: 'x', list: ['password', 'x'], text: 'token=abc' }
  expect(sanitizeToolValue(nested)).toEqual({
    name: 'API_KEY',
    value: '[redacted]',
    list: ['password', '[redacted]'],
    text: 'token=[redacted]',
  })
  expect(sanitizeToolValue('{"a": {"secret": 1}}')).toEqual({ a: { secret: '[redacted]' } })
  expect(sanitizeToolValue('[info] started [ok]')).toBe('[info] started [ok]')
  expect(sanitizeToolValue('x'.repeat(8001))).toMatch(
    /^x{7800}\n… \[tool value truncated: persisted 7800 of 8001 characters\]$/,
  )
  expect(sanitizeToolValue(JSON.stringify(['x'.repeat(8000)]))).toBe(SENSITIVE_OUTPUT_PLACEHOLDER)
  expect(sanitizeToolValue(Array.from({ length: 5000 }, () => 1))).toBe(SENSITIVE_OUTPUT_PLACEHOLDER)
  expect(sanitizeToolValue(null)).toBe(null)
})
