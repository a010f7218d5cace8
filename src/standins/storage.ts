import { files } from '@/plugins/files'
import type { Commands } from '.'
import { pickFile } from './pickFile'

export const commands: Commands = {
  async 'TaskLocation coolMethod'() {
    const file = await pickFile()
    return file ? files.save(`chosen/${file.name.replace(/[\\/]/g, '_')}`, file) : ''
  },
  async 'SaveUserInfo coolMethod'(name: string, ...values: unknown[]) {
    await files.save(name, new Blob([values.filter(value => value !== undefined).join('\n')]))
    return 'ok'
  },
}
