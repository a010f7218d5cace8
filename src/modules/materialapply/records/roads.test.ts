import { code, takeOut, unitByCode } from '../../../../demo/materials/stock'
import { client } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { wxjlCtrl } from './wxjl'

const repair: Road<ReturnType<typeof wxjlCtrl>> = {
  name: 'a repair is registered',
  as: 'tianjing',
  from: 'wxjl',
  open() {
    const unit = unitByCode(client.world, code(33).id)!
    if (unit.useFlag !== '03') takeOut(unit, '070')
    return wxjlCtrl({ id: unit.mcrId, materialName: '验电器' })
  },
  fill: ({ mcontent }) => void (mcontent.value = '更换伸缩杆'),
  save: ({ save }) => save(),
  record: 'POST /Material/saveWxJl',
  single: true,
}

walkRoads([repair])
