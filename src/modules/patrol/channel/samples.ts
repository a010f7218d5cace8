/*
 * Supplies the parameters with which both check-in screens open in a test, for a channel that has
 * no `opid` and so is not checked in yet.
 */
import type { World } from '../../../../demo/world'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

/**
 * Throws when the demo world has no tower `l-qd-006`.
 */
function atChannel(world: World) {
  const { lineId, lineName, jdgps: signLng, wdgps: signLat } = world.tower('l-qd-006')!
  const section = { id: 'td-l-qd-1', name: `${lineName}001-010通道`, startNo: '001', endNo: '010' }
  return { tongdaoItem: { ...section, channelTypeStr: '树木', lineId, lineName, signLng, signLat } }
}

export const samples: Samples<typeof screens> = {
  qianDao_tdkh: { as: 'liwei', params: atChannel },
  qianDao_tdkh_dwh: { as: 'liwei', params: atChannel },
}
