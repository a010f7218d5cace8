import { form, type, walkForms } from '../../../test/forms'
import { addProjectCtrl } from './projects/projectForm'

walkForms([
  [
    'a new project',
    form({
      as: 'sunhao',
      state: 'addProject',
      open: addProjectCtrl,
      fill: ({ draft, parts: [{ fields }] }) =>
        type(fields, draft.form, { projectName: '泉泰线大修', content: '更换绝缘子' }),
      entered: ({ draft: { form: record } }) => [record.projectName, record.content],
    }),
  ],
])
