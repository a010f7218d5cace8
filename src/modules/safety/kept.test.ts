import { keptForm, type } from '../../../test/forms'
import { addProjectCtrl } from './projects/projectForm'

keptForm('a new project', {
  as: 'sunhao',
  state: 'addProject',
  open: addProjectCtrl,
  fill: ({ draft, parts: [{ fields }] }) =>
    type(fields, draft.form, { projectName: '泉泰线大修', content: '更换绝缘子' }),
  entered: ({ draft: { form: record } }) => [record.projectName, record.content],
})
