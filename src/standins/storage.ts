import { files } from '@/plugins/files'
import type { Commands } from '.'
import { pickFile } from './pickFile'

export const commands: Commands = {
  async 'TaskLocation coolMethod'() {
    const file = await pickFile()
    if (!file) return ''
    // an earlier file of the same name may still wait to be sent. The same file chosen again has the same path: by that
    // an upload whose answer got lost is known
    const { name, size, lastModified } = file
    return files.save(`chosen/${lastModified}-${size}/${name.replace(/[\\/]/g, '_')}`, file)
  },
  async 'SaveUserInfo coolMethod'(name: string, ...values: unknown[]) {
    await files.save(name, new Blob([values.filter(value => value !== undefined).join('\n')]))
    return 'ok'
  },
}
