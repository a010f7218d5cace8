import { type Road, walkRoads } from '../../../../test/roads'
import { dayReportCtrl } from './dayReport'

const roads: Road<ReturnType<typeof dayReportCtrl>>[] = [
  {
    name: 'somebody reports his health of the day',
    from: 'sysUserHealthDayList',
    open: () => dayReportCtrl(),
    async fill({ state, record }) {
      if (!state.ready) await state.again()
      Object.assign(record, { healthStatus: '1', upTemperature: '36.5', liveTogether: '父母', liveTogetherHealth: '1' })
    },
    save: ({ submit }) => submit(),
    record: 'POST /sysUserHealth/saveSysUserHealthDay',
  },
]

walkRoads(roads)
