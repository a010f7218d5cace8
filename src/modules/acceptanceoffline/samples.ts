import { measured, type Stored } from '../../../demo/acceptance/measurements'
import type { World } from '../../../demo/world'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const time = '2026-10-16 10:20:00'
const [create_date, id] = [time, 'row-1']
/** A row that waits on the phone. */
const waiting = (table: string, row: Record<string, string>) => ({
  downloaded: true as const,
  rows: { [table]: [{ id, ...row }] },
})
/** The server's record of the same kind, which has most of its members from a phone. */
const item = (guage: string, more: object = {}, fits: (record: Stored) => boolean = () => true) => ({
  downloaded: true as const,
  params: (world: World) => ({
    item: { ...measured(world, guage).find(({ record }) => fits(record))!.record, ...more },
  }),
})
const onSpan = { towerNo: '001 - 002', voltageGrade: '110kV', checkType: '1' }
const ofFitting = (status: string) => item('4', onSpan, record => record.status === status)

const angle = (name: string, d: string, f = '0') => ({ [`${name}_d`]: d, [`${name}_f`]: f, [`${name}_m`]: '0' })
export const samples: Samples<typeof screens> = {
  offline_jckyList: waiting('olvu_detection_jcky', {
    tower_id: 'l-ds-003',
    kyw_type: '2',
    kyw_level: '21',
    kyw_name: '青银高速',
    cl_type: '1',
    result: '1',
    create_date,
  }),
  offline_jckyDetail: item('9', {
    kywName: '青银高速',
    clType: '1',
    result: '1',
    horDistancesm: '50',
    jcDistance: '9.492',
  }),
  offline_tubeLineList: {
    ...waiting('olvu_tube_line', {
      status: '1',
      tower_id: 'span-l-ds-001',
      install_phase: '0',
      welding_size: '34.9',
      opposite_crimping: '34.6',
      is_qualified: '2',
      create_date,
    }),
    params: { status: '1' },
  },
  offline_tubeLineDetail: ofFitting('1'),
  offline_tubeLinexjDetail: ofFitting('2'),
  offline_tubeLinednDetail: ofFitting('3'),
  offline_tubeLinedjDetail: ofFitting('4'),
  ysResistanceRecord_Offline: waiting('olvu_detection_clresistance', {
    line_name: '110kV东山线',
    tower_no: '002',
    design: '15',
    gaugeda2: '9.940',
    gaugedb2: '11.200',
    gaugedc2: '9.100',
    gaugedd2: '9.800',
    gaugeflag: '0',
    examine_time: time,
  }),
  ysResistanceRecord_OfflineDetail: item('1', { towerName: '110kV东山线001号杆塔', towerTypeStr: '直线' }),
  offline_towerSlantList: waiting('olvu_tower_slant', {
    tower_id: 'l-ds-002',
    total_offset: '155.00',
    offset_rate: '3.5',
    result: '2',
    create_date,
  }),
  offline_towerSlantDetail: item('2', { pylonHeight: '44', towerTypeStr: '直线' }),
  offline_facheLineList: waiting('olvu_fache_line', {
    observatory_tower: 'l-ds-002',
    observation_tower: 'l-ds-003',
    phase: '1',
    measured_sag: '18.68382394',
    design_sag: '18.00000000',
    deviation_rate: '3.79902189',
    test_results: '0',
    ...angle('sag', '3'),
    inspection_date: time,
    create_date,
  }),
  offline_facheLineDetail: item('5', {
    phaseStr: 'A相',
    voltageGradeStr: '110kV',
    towerNo: '001 - 002',
    temperature: '15',
  }),
  offline_fallochiLineDetai: item('6', {
    phaseStr: 'A相',
    voltageGradeStr: '110kV',
    towerNo: '003 - 004',
    temperature: '15',
  }),
  offline_timeSpanList: {
    downloaded: true,
    rows: {
      olvu_time_span_record_real: ['79.4', '119', '112.6', '79.9'].map((s_distance, at) => ({
        id: `real-${at}`,
        time_span_id: 'span-l-ds-001',
        s_name: String(at + 1),
        s_distance,
        result: '2',
        create_date,
      })),
    },
  },
  offline_timeSpanDetail: {
    params: {
      item: {
        id,
        lineName: '110kV东山线',
        towerNo: '001 -- 002',
        subSpans: [{ sName: '1', sDistance: '80' }],
        real0: '79.4',
        result: '1',
        createDate: time,
      } as object as { id: string },
    },
  },
}
