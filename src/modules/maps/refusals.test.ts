/*
 * Checks that a request refused by the server rejects with RequestFailed and shows the server's
 * own text, so that a failure cannot look like an empty result. A table pairs paths with calls
 * that reach them, and one shared body makes the path refuse, runs the call and looks at both
 * outcomes.
 */
import { expect, test } from 'vitest'
import { answer, opened, shownScreen, signIn, toasts } from '../../../test/client'
import { RequestFailed } from '@/core/http'
import { openMenu } from '@/modules/home/openMenu'
import { createMap } from '@/kit/map/map'
import { getTowerAreaConfigs } from './areas/requests'
import { deviceLayers } from './board/devices'
import { hospitalList } from './board/hospitals'
import { lineChoice } from './board/lines'
import { positionCtrl } from './board/position'
import type { BoardItem } from './board/staff'
import { searchTowers } from './shared/towerSearch'
import { trackDetail, tracksToTower } from './tracks/requests'
import { trackTarget } from './tracks/target'

const map = () => createMap({ center: [117, 36], zoom: 14 })
/** Opens a menu over the board, and waits for its types. */
async function openTypes(name: 'devices' | 'areas') {
  // The board has to be the shown screen first, because positionCtrl takes its item from that
  // screen's params.
  await openMenu({ url: 'position' })
  const ctrl = await opened(() => positionCtrl(shownScreen()!.params as { item: BoardItem }))
  ctrl.showMenuList(name)
  await ctrl.menu.value!.loading!.again()
}

// Two paths stand here twice because separate callers ask for them: getAllLine from trackTarget
// and lineChoice, getTowerAreaConfigs from the board's menu and from the plain request.
test.each([
  ['/bas/getGuijiListByTowerId', () => tracksToTower({ id: 'l-qd-003' })],
  ['/bas/getGuijiPointByGuijiId', () => trackDetail('g1')],
  ['/bas/getAllLine', () => trackTarget().loadLevels()],
  ['/bas/getTowerAndLine', () => searchTowers('东山线')],
  ['/bas/getAllLine', () => lineChoice().lists.all.loading.again()],
  ['/bas/chooseSignTower', () => lineChoice().lists.fujin.loading.again()],
  ['/map/getBasCAdressData', () => hospitalList(map()).lists_hospital.refresh()],
  ['/basCDevice/getDeviceTypes', () => openTypes('devices')],
  ['/basCDevice/getDeviceByType', () => deviceLayers(map()).showHideDevice('22')],
  ['/bascTowerArea/getTowerAreaConfigs', () => openTypes('areas')],
  ['/bascTowerArea/getTowerAreaConfigs', getTowerAreaConfigs],
])('a refusal of %s is told, and does not pass for "none"', async (path, ask) => {
  signIn('sunhao')
  // Refuses under both methods, so a row need not say which one its call uses.
  for (const method of ['GET', 'POST']) answer(`${method} ${path}`, () => ({ status: '1', flag: '查询失败' }))
  await expect(ask()).rejects.toThrow(RequestFailed)
  // The exact list also fails when the same refusal is told twice.
  expect(toasts()).toEqual(['查询失败'])
})
