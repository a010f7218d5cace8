import { Capacitor } from '@capacitor/core'
import type { Directory } from '@capacitor/filesystem'
import { notLoaded, PhoneFault } from './phone'

/**
 * Files on the phone: photos and recordings that wait for their upload, and downloaded attachments. A file is known
 * by its address; the browser keeps the same files in its own storage, so that they survive a restart there too.
 */
interface FileStore {
  /**
   * Stores the content under a path of the app's own storage and returns the file's address; fails when there is no
   * room. With `shared` it lies where the phone's other apps find it, unless the phone forbids that.
   */
  save(path: string, content: Blob, shared?: boolean): Promise<string>
  /** Fails when there is no such file. */
  read(address: string): Promise<Blob>
  /** The address of a path that `save` has stored, or nothing. */
  find(path: string, shared?: boolean): Promise<string | undefined>
  remove(address: string): Promise<void>
  /** An address that pictures and players on a page can load, also after the file itself is gone. */
  preview(address: string): Promise<string>
  /** Opens the file in the phone's viewer for its type. */
  open(address: string, mime: string): Promise<void>
  /** Stores the content in the phone's common storage, where the gallery finds it; a browser downloads it. */
  publish(path: string, content: Blob): Promise<void>
}

const plain = (address: string) => address.replace(/^file:\/\//, '')
const filesystem = () => import('@capacitor/filesystem').catch(notLoaded)

async function base64(content: Blob) {
  const bytes = new Uint8Array(await content.arrayBuffer())
  let text = ''
  // `apply` is several times faster here than `fromCharCode(...bytes)`
  for (let at = 0; at < bytes.length; at += 0x8000)
    text += Reflect.apply(String.fromCharCode, null, bytes.subarray(at, at + 0x8000))
  return btoa(text)
}

/** The shell takes a file as text: a video goes over in pieces, as the whole would not fit into a phone's memory. */
const piece = 3 * 2 ** 20
async function write(path: string, directory: Directory, content: Blob) {
  const { Filesystem } = await filesystem()
  const place = { path, directory }
  const native = Capacitor.isNativePlatform()
  const data = native ? await base64(content.slice(0, piece)) : content
  const { uri } = await Filesystem.writeFile({ ...place, data, recursive: true })
  for (let at = piece; native && at < content.size; at += piece)
    await Filesystem.appendFile({ ...place, data: await base64(content.slice(at, at + piece)) })
  // a browser that is out of room reports the write as done, and undoes it afterwards
  if ((await Filesystem.stat(place)).size !== content.size) throw new Error('cut short')
  return uri
}
async function places(shared?: boolean) {
  const { Directory } = await filesystem()
  return shared ? [Directory.ExternalStorage, Directory.Data] : [Directory.Data]
}

export const files: FileStore = {
  async save(path, content, shared) {
    for (const directory of await places(shared)) {
      try {
        return await write(path, directory, content)
      } catch (failure) {
        console.warn('not saved', directory, path, failure)
        // half a file would pass for the whole one
        const { Filesystem } = await filesystem()
        await Filesystem.deleteFile({ path, directory }).catch(() => {})
      }
    }
    throw new PhoneFault('手机存储空间不足，文件未保存，请清理后重试!')
  },
  async read(address) {
    // a shell would answer an empty address with the client's own page
    if (!address) throw new Error('no file')
    const onWeb = /^(blob|data|https?):/.test(address)
    if (onWeb || Capacitor.isNativePlatform()) {
      // the user's own documents have names like "12#塔.pdf"
      const served = await fetch(onWeb ? address : Capacitor.convertFileSrc(address.replaceAll('#', '%23')))
      // without this check the words "not found" would pass for the file
      if (served.status >= 400) throw new Error(`no file ${address}`)
      return served.blob()
    }
    const { Filesystem } = await filesystem()
    return (await Filesystem.readFile({ path: plain(address) })).data as Blob
  },
  async find(path, shared) {
    const { Filesystem } = await filesystem()
    for (const directory of await places(shared)) {
      const found = await Filesystem.stat({ path, directory }).catch(() => undefined)
      if (found) return found.uri
    }
  },
  async remove(address) {
    const { Filesystem } = await filesystem()
    await Filesystem.deleteFile({ path: Capacitor.isNativePlatform() ? address : plain(address) })
  },
  async preview(address) {
    if (/^(blob|data|https?):/.test(address)) return address
    return URL.createObjectURL(await this.read(address))
  },
  async open(address, mime) {
    if (Capacitor.isNativePlatform()) {
      const { FileViewer } = await import('@capacitor/file-viewer')
      return FileViewer.openDocumentFromLocalPath({ path: address })
    }
    const content = new Blob([await this.read(address)], { type: mime })
    const link = document.createElement('a')
    link.href = URL.createObjectURL(content)
    // what a browser cannot show it saves, under the file's own name
    if (/^(image|application\/pdf|text|audio|video)/.test(mime)) link.target = '_blank'
    else link.download = address.split('/').pop() ?? ''
    link.click()
  },
  async publish(path, content) {
    if (!Capacitor.isNativePlatform()) {
      const link = Object.assign(document.createElement('a'), { download: path.split('/').pop() })
      link.href = URL.createObjectURL(content)
      return link.click()
    }
    const { Filesystem, Directory } = await filesystem()
    const data = await base64(content)
    await Filesystem.writeFile({ path, data, directory: Directory.ExternalStorage, recursive: true })
  },
}

/** The address by which a page shows a file of the phone; empty if there is no file, or it cannot be read any more. */
export const previewOf = async (file?: string) => (file ? files.preview(file).catch(() => '') : '')

/** Deletes a local file; it does not matter when there is none. */
export const deleteFileByPath = (address: string) =>
  files.remove(address).catch(failure => console.warn('not deleted', address, failure))
