/*
 * Lists the hazards under control, takes the photos and the record of a visit to one, and reads a
 * hazard back with its visits. The hazards stay in the register's store; visits and their photos
 * are kept here for each world, joined by hazardRecordId and controlId. A visit that finds the
 * hazard gone changes the register, and that takes the hazard off the list.
 */
import type { ControlRecord } from '@/modules/register/tours/tourDetail'
import { type Answers, no, page } from '../answers'
import { addMenus } from '../menus'
import { keepUpload } from '../session/uploads'
import { dict, extendWorld, part, type World } from '../world'
import { asRow, keep, photos, recordOf, records, statuses } from './store'

addMenus('我的任务', 650, ['隐患管控巡视', 'hazardTourList'])
extendWorld(({ dictionaries }) => {
  dictionaries.hazard_take_measures = dict('1:现场监护', '2:下达隐患告知书', '3:设置警示标志', '4:清理', '5:加强巡视')
})

/** A hazard is under control from its review until it is gone. */
const controlled = (world: World) => records(world, 'hazard').filter(({ status }) => status === statuses.accepted)
/**
 * Starts with one visit for each hazard that is accepted when the list is made; a hazard accepted
 * later starts without one.
 */
const visits = part(world =>
  controlled(world).map(({ id }): ControlRecord => ({
    id: `control-${id}`,
    hazardRecordId: id,
    dealUser: 'u-zhaolei',
    dealTime: '2026-12-25 09:40:00',
    isEliminate: '0',
    actualTaken: '2',
    dealDescribe: '已向责任人交代安全距离，并下达告知书',
    legacy: '责任人尚未签收',
  })),
)
const visitPhotos = part(() => [] as { controlId: string; filePath: string }[])
/** The file server runs on Windows. */
const asFile = ({ filePath }: { filePath: string }) => ({ filePath: filePath.slice(1).replace('/', '\\') })

export const answers: Answers = {
  'GET /bemrDangerRecord/getHazardTourList': ({ pageNo, pageSize, startTime, endTime }, world) => {
    // Days compare as text, both ends included: '2026-12-05 10:20:00' counts as '2026-12-05'. An
    // empty bound sets no limit, and a record without createDate fails any startTime.
    const found = controlled(world).filter(({ createDate = '' }) => {
      const day = createDate.slice(0, 10)
      return (!startTime || day >= startTime) && (!endTime || day <= endTime)
    })
    return { t: page(found, pageNo, pageSize).t.list.map(one => asRow(world, 'hazard', one)) }
  },
  'POST /bemrDangerRecord/uploadTourFile': ({ controlId, towerId }, world, call) => {
    // The controlId is not looked up among the visits, so a photo may arrive before its visit is
    // saved.
    if (!controlId || !world.tower(towerId)) return 'error'
    visitPhotos(world).push({ controlId, filePath: keepUpload(world, call, 'tour') })
    return ''
  },
  'POST /bemrDangerRecord/saveControlRecord': (sent, world) => {
    const { id, hazardRecordId, dealUser, dealTime, isEliminate, actualTaken } = sent
    const hazard = recordOf(world, 'hazard', hazardRecordId)
    // The string '0' is truthy, so a visit that leaves the hazard in place passes; actualTaken may
    // be missing.
    if (!hazard || ![id, dealUser, dealTime, isEliminate].every(Boolean)) return no('缺少参数', '1')
    if (visits(world).some(visit => visit.id === id)) return no('该记录已存在', '1')
    const texts = { dealDescribe: decodeURI(sent.dealDescribe), legacy: decodeURI(sent.legacy) }
    visits(world).push({ id, hazardRecordId, dealUser, dealTime, isEliminate, actualTaken, ...texts })
    // The hazard leaves the open problems but stays in the register as eliminated, so its detail
    // can still be read.
    if (isEliminate === '1') keep(world, 'hazard', { ...hazard, status: statuses.eliminated })
    return { status: '0' }
  },
  'GET /bemrDangerRecord/findHazardTourDetail': ({ hazardRecordId }, world, { origin }) => {
    // This has to run before the photos are read: the lookup builds the old records, which adds
    // their photos.
    if (!recordOf(world, 'hazard', hazardRecordId)) return no('没有该记录')
    const tours = visits(world).filter(visit => visit.hazardRecordId === hazardRecordId)
    return {
      t: {
        currentUrl: `${origin}/static/`,
        sbFileList: photos(world)
          .filter(({ opid }) => opid === hazardRecordId)
          .map(asFile),
        docList: [{ fileName: '隐患告知书.pdf', filePath: 'file/铁塔总图.pdf' }],
        controlList: tours.map(visit => ({
          ...visit,
          dealUserName: world.person(visit.dealUser)?.empName,
          picList: visitPhotos(world)
            .filter(({ controlId }) => controlId === visit.id)
            .map(asFile),
        })),
      },
    }
  },
}
