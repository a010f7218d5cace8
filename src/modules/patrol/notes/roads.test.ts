import { localFile } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { noteFormCtrl } from './noteForm'

const roads: Road<ReturnType<typeof noteFormCtrl>>[] = [
  {
    name: 'a quick note is written',
    from: 'olvuScribblings',
    open: () =>
      noteFormCtrl({
        show: '0',
        voltageGrade: '220',
        lineId: 'l-qd',
        towerId: 'l-qd-004',
        towerNo: '004',
        qtSource: '1',
      }),
    async fill({ draft }) {
      await draft.ready()
      draft.form.qtRemarks = '横担锈蚀'
      while (draft.photos.photos.length < 2) await draft.photos.put(localFile(`note-${draft.photos.photos.length}.jpg`))
    },
    save: ({ saveData }) => saveData(),
    record: 'POST /olvuScribblings/save',
  },
]

walkRoads(roads)
