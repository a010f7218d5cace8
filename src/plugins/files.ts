import { Capacitor } from '@capacitor/core'
import { notLoaded, PhoneFault } from './phone'

/**
 * Files on the phone: photos and recordings that wait for their upload, and downloaded attachments. A file is known
 * by its address; the browser keeps the same files in its own storage, so that they survive a restart there too.
 */
export interface FileStore {
  /** Stores the content under a path of the app's own storage and answers the file's address; fails when it is not there. */
  save(path: string, content: Blob): Promise<string>
  /** Fails when there is no such file. */
  read(address: string): Promise<Blob>
  /** The address of a path that `save` has stored, or nothing. */
  find(path: string): Promise<string | undefined>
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
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return btoa(text)
}

export const files: FileStore = {
  async save(path, content) {
    const { Filesystem, Directory } = await filesystem()
    const data = Capacitor.isNativePlatform() ? await base64(content) : content
    const place = { path, directory: Directory.Data }
    try {
      const { uri } = await Filesystem.writeFile({ ...place, data, recursive: true })
      // a browser that is out of room reports the write as done, and undoes it afterwards
      if ((await Filesystem.stat(place)).size === content.size) return uri
    } catch (failure) {
      console.warn('not saved', path, failure)
    }
    throw new PhoneFault('手机存储空间不足，文件未保存，请清理后重试!')
  },
  async read(address) {
    // a shell would answer an empty address with the client's own page
    if (!address) throw new Error('no file')
    if (/^(blob|data|https?):/.test(address)) return (await fetch(address)).blob()
    if (Capacitor.isNativePlatform()) {
      const served = await fetch(Capacitor.convertFileSrc(address))
      // else a file that is gone would go up as an empty one
      if (served.status >= 400) throw new Error(`no file ${address}`)
      return served.blob()
    }
    const { Filesystem } = await filesystem()
    return (await Filesystem.readFile({ path: plain(address) })).data as Blob
  },
  async find(path) {
    const { Filesystem, Directory } = await filesystem()
    try {
      return (await Filesystem.stat({ path, directory: Directory.Data })).uri
    } catch {
      return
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

/** What shows a file of the phone; empty where there is none, or it cannot be read any more. */
export const previewOf = async (file?: string) => (file ? files.preview(file).catch(() => '') : '')
