import { paperRow, papers } from '../../../../demo/materials/applications'
import { client } from '../../../../test/client'
import { road } from '../../../../test/roads'
import type { Paper } from '../applications/papers'
import { type Approval, bfshCtrl, jcshCtrl, wxshCtrl } from './approval'

function allowed(name: string, open: (item: Paper) => Approval, id: string, save: string) {
  // the form is opened from the row that the list had
  const listed = new WeakMap<object, Paper>()
  road(name, {
    as: 'sunhao',
    open() {
      const { world } = client
      if (!listed.has(world)) listed.set(world, paperRow(world, id))
      return open(listed.get(world)!)
    },
    fill({ form, signed }) {
      Object.assign(form, { result: '01', remark: '同意' })
      signed.signature = { path: '/s.png', name: 's' }
    },
    changes: ({ form }) => (form.result = '02'),
    record: `POST /Material/${save}`,
    overtakes(world) {
      const paper = papers(world).find(one => one.id === id)!
      paper.status = `0${Number(paper.status) + 1}`
    },
  })
}

allowed('a repair is allowed', item => wxshCtrl({ item }), 'wx-33', 'saveWxsh')
allowed('an inspection is allowed', item => jcshCtrl({ item }), 'jc-28', 'saveJcSh')
allowed('scrap is allowed', item => bfshCtrl({ item }), 'bf-25', 'saveBfsh')
