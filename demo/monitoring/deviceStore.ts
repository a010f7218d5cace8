/*
 * Derives the list of tower cameras from the world's lines and lets other modules look one up by
 * its equipId. The index at restarts on each line, so the pan-head names (0, 3, 6) and the silent
 * cameras (4, 11) follow the same pattern per line.
 */
import type { Device } from '@/modules/guarding/monitoring/devices'
import { officeName } from '../statistics/due'
import { part, type World } from '../world'

type StoredDevice = Required<Device> & { offline: boolean }

/** Every twentieth tower has a camera; of seven one has gone silent. */
export const devices = part(world =>
  world.lines.flatMap(({ id: lineId, name: lineName, officeId, towers }) =>
    towers
      .filter(tower => tower.orders % 20 === 1)
      .map(({ id: towerId, towerNo }, at): StoredDevice => {
        // The first person found in the line's office owns the camera; an office without people
        // would fail here.
        const owner = world.people.find(person => person.office.id === officeId)!
        return {
          equipId: `cam-${towerId}`,
          name: `通道相机${towerNo}${at % 3 ? '' : '+云台'}`,
          towerId,
          towerNo,
          lineId,
          lineName,
          officeId,
          officeName: officeName(officeId) ?? '',
          equipUserId: owner.id,
          equipUserName: owner.empName,
          haveReportFlag: '0',
          offline: at % 7 === 4,
        }
      }),
  ),
)
export const deviceOf = (world: World, id?: string) => devices(world).find(device => device.equipId === id)
