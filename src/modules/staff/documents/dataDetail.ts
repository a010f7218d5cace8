import { once } from '@/core/feedback'
import { shallowRef } from 'vue'
import { classOf } from './files'
import { downLoadFile } from './openFile'
import { fileDetail, type FileRecord } from './requests'

/** The details of a file. Until the server has answered, they are those of its row in the list. */
export function dataDetailCtrl(listed: FileRecord) {
  const item = shallowRef(listed)
  async function load() {
    item.value = (await fileDetail(listed.id)) ?? listed
  }
  void load()
  return {
    item,
    facts: () =>
      [
        ['资料类别', classOf(item.value)],
        ['上传人', item.value.username],
        ['创建时间', item.value.createDate],
      ] as const,
    downLoadFile: once(() => downLoadFile(item.value)),
  }
}
