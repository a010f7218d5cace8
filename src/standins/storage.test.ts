/*
 * Checks that choosing two documents of one name keeps both, each readable at its own path.
 */
import { expect, test, vi } from 'vitest'
import { files } from '@/plugins/files'
import { commands } from './storage'

/**
 * Name and size (6 bytes) are equal; only `lastModified`, 0 and 1, puts them into different
 * folders.
 */
const chosen = ['甲线', '乙线'].map((text, at) => new File([text], '现场.pdf', { lastModified: at }))
vi.mock('./pickFile', () => ({ pickFile: async () => chosen.shift() }))

test('a chosen document does not replace an earlier one of the same name', async () => {
  const choose = async () => (await commands['TaskLocation coolMethod']()) as string
  const addresses = [await choose(), await choose()]
  const texts = addresses.map(async address => (await files.read(address)).text())
  expect(await Promise.all(texts)).toEqual(['甲线', '乙线'])
  expect(addresses.map(address => address.split('/').pop())).toEqual(['现场.pdf', '现场.pdf'])
})
