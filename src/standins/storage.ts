import { utils } from '@/core/position'
import { files } from '@/plugins/files'
import type { Commands } from '.'
import { pickFile } from './pickFile'

export const commands: Commands = {
  async 'TaskLocation coolMethod'() {
    const file = await pickFile()
    // in a folder of its own: an earlier file of the same name may still wait to be sent
    return file ? files.save(`chosen/${utils.getUUID()}/${file.name.replace(/[\\/]/g, '_')}`, file) : ''
  },
  async 'SaveUserInfo coolMethod'(name: string, ...values: unknown[]) {
    await files.save(name, new Blob([values.filter(value => value !== undefined).join('\n')]))
    return 'ok'
  },
}
