import { type Road, walkRoads } from '../../../../test/roads'
import { localFile } from '../../../../test/client'
import { hcRukuCtrl } from './hcRuku'

const roads: Road<ReturnType<typeof hcRukuCtrl>>[] = [
  {
    name: 'batteries are put into store',
    as: 'tianjing',
    state: 'hcRuku',
    open: hcRukuCtrl,
    async fill({ form, photos }) {
      const battery = { id: 'em-dc3', materialName: 'DC-3 电池', typeName: '电池', materialNum: 2 }
      form.groups = [{ typeName: battery.typeName, modelList: [battery] }]
      if (!photos.photos.length) await photos.put(localFile('a.jpg'))
    },
    save: ({ save }) => save(),
    record: 'POST /uavMaterialApp/saveHcRk',
  },
]

walkRoads(roads)
