import { examTypes, openExam } from '../../../demo/staff/exam'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const item = { id: 'file-1', dataName: '输电线路巡视安全规程.pdf', dataClass: '1', datatypeId: 'folder-1', rids: '1,2' }
const [mock] = examTypes

export const samples: Samples<typeof screens> = {
  dataDetail: { params: { item } },
  dataRole: { as: 'sunhao', params: { item: { ...item, path: 'dataCenterIndex' } } },

  examdetail: { params: { item: mock } },
  // another user than in the other samples: once he has an exam under way, practice and review lead him back to it
  exampaper: {
    as: 'liwei',
    params: world => ({ item: { ...mock, id: openExam(world, 'u-liwei', mock.id).id, photoupload: 60 } }),
  },
  submit: { params: { item: { id: 'paper-1', examType: mock, score: 70, createDate: '2026-12-01 10:20' } } },
  examexercise: { params: { item: '0' } },
  paperdetail: { params: { item: { id: 'paper-1', examType: mock } } },

  sysDayReportDetails: { params: { item: 'health-u-wangfang-1' } },
  examine: { params: { item: 'u-liwei' } },

  rsApplyForm: { params: { item: { id: 'leave-1', taskId: 'task-leave-1', isReadOnly: '1' } } },
}
