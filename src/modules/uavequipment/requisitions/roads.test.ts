import { type Road, walkRoads } from '../../../../test/roads'
import { settled, shownScreen } from '../../../../test/client'
import { signOnTop } from '../../../../test/signature'
import { requisitionCtrl } from './form'

const roads: Road<ReturnType<typeof requisitionCtrl>>[] = [
  {
    name: 'drones are applied for, with a signature',
    as: 'chenfei',
    open: () => requisitionCtrl({ kind: 'device' }),
    fill({ draft }) {
      const drone = { id: 'em-fx3', materialName: 'FX-300 四旋翼', typeName: '多旋翼无人机', materialNum: 1 }
      Object.assign(draft.form, { applyType: '1', groups: [{ typeName: drone.typeName, modelList: [drone] }] })
    },
    async save({ submit }) {
      const submitted = submit()
      await settled()
      if (shownScreen()?.name === 'uavMaterialSign') await signOnTop()
      else await submitted
    },
    record: 'POST /uavMaterialApp/saveApply',
  },
]

walkRoads(roads)
