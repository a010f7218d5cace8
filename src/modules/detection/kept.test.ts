import { no } from '../../../demo/answers'
import { answer, settled, tapQuestion, tapSheet } from '../../../test/client'
import { form, type, walkForms } from '../../../test/forms'
import { at } from '../../../test/standardForms'
import { standardFormCtrl } from './standard/standardForm'
import { enterInto } from '@/kit/form/entries'

const entry = at('003')

walkForms([
  [
    'the correction of a detection that was saved and has failed',
    form({
      as: 'liwei',
      state: 'olvuDetectionLzjcForm',
      params: { entry },
      open: () => standardFormCtrl({ code: 'LZJC', entry }),
      async fill({ record, submit, table }) {
        enterInto(record, { managerId: 'u-wangfang', phase: '01', jyzNum: '2', ifhg: '02' })
        answer('POST /olvuDetectionRroblem/save', () => no(''))
        void submit()
        await settled()
        await tapSheet('提交检测并加入问题库')
        await tapQuestion('确定')
        type(table.parts[1].fields, record, { ifhg: '01' })
      },
      entered: ({ record: { id, ifhg, jyzNum } }) => [id, ifhg, jyzNum],
    }),
  ],
])
