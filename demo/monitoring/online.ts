/*
 * Makes up three reports for each tower device and serves them as a filtered list and as single
 * records. A device's place in the list fixes its kind, and with it the type, the measured values
 * and the alarm text. Fields such as alarm and handled exist for the filters and are taken off the
 * list rows.
 */
import { type Answers, page } from '../answers'
import { addMenus } from '../menus'
import { hoursAgo } from '../patrol/patrol'
import { dict, extendWorld, part } from '../world'
import { devices } from './deviceStore'
import { sceneFile } from './scenes'

addMenus('线路监控', 1530, ['在线监测', 'jiancelist'])
// The codes must agree with the data below: device types with the type of each kind, and
// processing states with the status that the detail answers.
extendWorld(({ dictionaries }) => {
  dictionaries.device_major_type = dict('1:图像监测', '2:微气象监测', '3:杆塔倾斜监测')
  dictionaries.processing_status = dict('1:未处置', '2:已处置')
})

const kinds = [
  { type: '1', alarmType: '1', alarmTypeName: '外力破坏', alarmContent: '保护区内发现施工机械', values: [] },
  {
    type: '2',
    alarmType: '3',
    alarmTypeName: '覆冰',
    alarmContent: '气温低于0℃，湿度大，可能覆冰',
    values: [
      ['气温', -1.5, '℃'],
      ['湿度', 92, '%'],
      ['风速', 3.2, 'm/s'],
    ],
  },
  {
    type: '3',
    alarmType: '5',
    alarmTypeName: '倾斜',
    alarmContent: '杆塔倾斜度接近限值',
    values: [
      ['顺线倾斜', 3.1, '‰'],
      ['横向倾斜', 1.4, '‰'],
    ],
  },
] as const

/** Each device has reported three times; every other report was an alarm. */
const reports = part(world =>
  devices(world).flatMap(({ lineId, lineName, towerId, towerNo }, at) =>
    [0, 1, 2].map(round => {
      // Type and values are taken out of kind because they hold for normal reports too; the rest
      // is used only when the report is an alarm.
      const { type, values, ...kind } = kinds[at % 3]
      // Device 0 raises alarms in rounds 0 and 2, device 1 in round 1 alone.
      const alarm = (at + round) % 2 === 0
      return {
        id: `jc-${at * 3 + round + 1}`,
        lineId,
        lineName,
        towerId,
        towerNo,
        type,
        values,
        alarm,
        ...(alarm ? kind : { alarmType: '', alarmTypeName: '', alarmContent: '监测数据正常' }),
        deviceName: `${['通道相机', '微气象站', '倾斜传感器'][at % 3]}${towerNo}`,
        alarmTimeStr: hoursAgo(24 * (round * 3 + (at % 3)) + 1.3 + at / 10),
        handled: round > 0,
      }
    }),
  ),
)
/**
 * Without a value the filter lets everything through; '1' wants the property set, and another
 * value wants it unset.
 */
const flag = (value: string | undefined, is: boolean) => !value || (value === '1') === is

/** What the monitoring devices on the towers report by themselves. */
export const answers: Answers = {
  'POST /onlineDevice/getJcViewList'(asked, world) {
    // The default end '9' sorts after any date that begins with a smaller digit, so without an end
    // date the range stays open.
    const { lineId, towerId, souvalmd = '', timeStartmd = '', timeEndmd = '9', ygjlxvalmd } = asked
    // The start is compared with the full time, the end with the day alone, so that reports from
    // the last day still count. The first filter makes a new array, so sorting leaves the stored
    // reports in their order.
    const found = reports(world)
      .filter(report => (!lineId || report.lineId === lineId) && (!towerId || report.towerId === towerId))
      .filter(report => flag(asked.sfjgvalmd, report.alarm) && flag(asked.sfczvalmd, report.handled))
      .filter(report => !ygjlxvalmd || ygjlxvalmd.split(',').includes(report.alarmType))
      .filter(report => report.alarmTimeStr >= timeStartmd && report.alarmTimeStr.slice(0, 10) <= timeEndmd)
      .filter(report => `${report.lineName}${report.towerNo}${report.deviceName}`.includes(souvalmd))
      .sort((a, b) => b.alarmTimeStr.localeCompare(a.alarmTimeStr))
    const { t } = page(
      found.map(({ type: _, values: _v, alarm: _a, handled: _h, ...row }) => row),
      asked.pageNo,
      asked.pageSize,
    )
    return { t: t.list, count: t.count }
  },
  'POST /onlineDevice/getRecordDtails'({ id }, world) {
    const report = reports(world).find(one => one.id === id)
    // An unknown id gets an object without t, not an error.
    if (!report) return {}
    const { type: deviceType, values, handled, alarmTimeStr: recordTimeStr, ...row } = report
    // Only type '1' has pictures. The other types answer with their measured values in statList,
    // and listOrPic tells the client which of the two to show.
    const picList = deviceType === '1' ? [{ filePath: sceneFile('crane') }, { filePath: sceneFile('clear') }] : []
    return {
      t: {
        record: { ...row, deviceType, recordTimeStr, picList, status: handled ? '2' : '1' },
        listOrPic: deviceType === '1' ? '2' : '1',
        statList: values.map(([name, value, unit]) => ({ name, value, unit })),
      },
    }
  },
}
