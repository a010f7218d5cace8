import type { World } from '../../../demo/world'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const atTower = (world: World) => ({ qianDaoTowerParams: { ...world.tower('l-qd-001')!, opstatus: '-1' } })
function atChannel(world: World) {
  const { lineId, lineName, jdgps: signLng, wdgps: signLat } = world.tower('l-qd-006')!
  const section = { id: 'td-l-qd-1', name: `${lineName}001-010通道`, startNo: '001', endNo: '010' }
  return { tongdaoItem: { ...section, channelTypeStr: '树木', lineId, lineName, signLng, signLat } }
}

export const samples: Samples<typeof screens> = {
  riChangXunShi: { as: 'liwei' },
  qianDaoTaskList: { as: 'liwei' },
  qianDao: { as: 'liwei', params: atTower },
  qiandao_yiganliuta: { as: 'liwei', params: atTower },

  // these check their user in as they open, and would change the towers that the samples of `liwei` show
  zhinengqiandao: { as: 'zhaolei' },
  zhinengqiandao_fujin: { as: 'zhaolei' },
  daiBanForXunShiUpgrades: { as: 'liwei' },
  daiBanForXunShiYJ: { as: 'liwei' },

  qianDao_tdkh: { as: 'liwei', params: atChannel },
  qianDao_tdkh_dwh: { as: 'liwei', params: atChannel },
  tongdaoXunshiMap: {
    as: 'liwei',
    params(world) {
      const position = { lontitude: '117.05', latitude: '36.66' }
      const towers = world.towers.filter(tower => tower.lineId === 'l-qd').slice(0, 20)
      return { item: { showBottom: true, position, userPosition: { ...position, empName: '李伟' }, towers } }
    },
  },

  olvuScribblings: { as: 'liwei' },
  olvuScribblingsForm: { as: 'liwei', params: { item_detail: { show: '0' } } },
  olvuScribblingsQXReport: { as: 'liwei', params: { item_detail: { id: 'note-0' } } },
  olvuScribblingsYHReport: { as: 'liwei', params: { item_detail: { id: 'note-1' } } },
  suiShouPaiDetails: { params: { item: 'spot-1' } },
  daoxianyjgk: { as: 'liwei' },
  daoxianyjgkDetail: { params: { item: { id: 'crimp-1', name: '220kV泉东线(#005,#006)' } } },
}
