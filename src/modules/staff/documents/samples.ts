import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const item = { id: 'file-1', dataName: '输电线路巡视安全规程.pdf', dataClass: '1', datatypeId: 'folder-1', rids: '1,2' }
export const samples: Samples<typeof screens> = {
  dataDetail: { params: { item } },
  dataRole: { as: 'sunhao', params: { item: { ...item, path: 'dataCenterIndex' } } },
}
