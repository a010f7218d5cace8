import { Capacitor } from '@capacitor/core'
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => vi.restoreAllMocks())

test("in a shell, a file without an address is missing, and is not the client's page", async () => {
  // the real store, not the one of the scripted phone
  vi.resetModules()
  const { files } = await import('./files')
  vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true)
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('<html>'))
  await expect(files.read('')).rejects.toThrow()
})

test('what a server says of a picture that is gone does not pass for the picture', async () => {
  vi.resetModules()
  const { files } = await import('./files')
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('<html>', { status: 404 }))
  await expect(files.read('http://img/face.jpg')).rejects.toThrow()
})

test("in a shell, a document that is named after a tower's number is found", async () => {
  vi.resetModules()
  const { files } = await import('./files')
  vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true)
  vi.spyOn(globalThis, 'fetch').mockImplementation(async address => {
    const { pathname } = new URL(String(address), 'http://localhost')
    return new Response('', { status: decodeURI(pathname).endsWith('塔.pdf') ? 200 : 404 })
  })
  expect(await files.read('/storage/emulated/0/Download/12#塔.pdf')).toBeInstanceOf(Blob)
})

test('a film goes over in pieces; a phone that closes its common storage has it with our own, whole', async () => {
  // that of the page in tests takes seconds for a film
  vi.stubGlobal('btoa', (text: string) => Buffer.from(text, 'latin1').toString('base64'))
  const disk: Record<string, string> = {}
  const write = async ({ directory, path, data }: Record<string, string>, before = '') => {
    disk[`${directory}/${path}`] = before + Buffer.from(data, 'base64').toString('latin1')
    // there is room for the first piece only
    if (directory === 'EXTERNAL_STORAGE' && before) throw new Error('EACCES')
    return { uri: `file:///${directory}/${path}` }
  }
  const stored = ({ directory, path }: Record<string, string>) => disk[`${directory}/${path}`]
  vi.resetModules()
  vi.doMock('@capacitor/filesystem', () => ({
    Directory: { Data: 'DATA', ExternalStorage: 'EXTERNAL_STORAGE' },
    Filesystem: {
      writeFile: write,
      appendFile: (what: Record<string, string>) => write(what, stored(what)),
      async stat(what: Record<string, string>) {
        if (!stored(what)) throw new Error('no file')
        return { size: stored(what).length, uri: `file:///${what.directory}/${what.path}` }
      },
      deleteFile: async ({ directory, path }: Record<string, string>) => void delete disk[`${directory}/${path}`],
    },
  }))
  const { files } = await import('./files')
  vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const film = new Uint8Array(3 * 2 ** 20 + 5).map((_, at) => at % 251)
  const saved = await files.save('film.mp4', new Blob([film]), true)
  expect([saved, await files.find('film.mp4', true)]).toEqual(Array(2).fill('file:///DATA/film.mp4'))
  expect(Object.keys(disk)).toEqual(['DATA/film.mp4'])
  expect(Buffer.from(disk['DATA/film.mp4'], 'latin1').equals(film)).toBe(true)
})
