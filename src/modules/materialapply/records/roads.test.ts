import { code, takeOut, unitByCode } from '../../../../demo/materials/stock'
import { client } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { wxjlCtrl } from './wxjl'

road('a repair is registered', {
  as: 'tianjing',
  open() {
    const unit = unitByCode(client.world, code(33).id)!
    if (unit.useFlag !== '03') takeOut(unit, '070')
    return wxjlCtrl({ id: unit.mcrId, materialName: '验电器' })
  },
  fill: ({ mcontent }) => void (mcontent.value = '更换伸缩杆'),
  record: 'POST /Material/saveWxJl',
  single: true,
})
