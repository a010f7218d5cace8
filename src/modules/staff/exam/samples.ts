import { examTypes, openExam } from '../../../../demo/staff/exam'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const [mock] = examTypes
export const samples: Samples<typeof screens> = {
  examdetail: { params: { item: mock } },
  // another user than in the other samples: once he has an exam under way, practice and review lead him back to it
  exampaper: {
    as: 'liwei',
    params: world => ({ item: { ...mock, id: openExam(world, 'u-liwei', mock.id).id, photoupload: 60 } }),
  },
  submit: { params: { item: { id: 'paper-1', examType: mock, score: 70, createDate: '2026-12-01 10:20' } } },
  examexercise: { params: { item: '0' } },
  paperdetail: { params: { item: { id: 'paper-1', examType: mock } } },
}
