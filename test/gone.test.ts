import { expect, test } from 'vitest'
import { createApp } from 'vue'
import { qavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import { outbox, reloadOutbox, sendWaiting } from '@/core/outbox'
import ScreenFrame from '@/core/ScreenFrame.vue'
import { gotoNamed, stack } from '@/core/screens'
import { stateOf } from '@/core/screenTable'
import { transports } from '@/core/transports'
import { formsBegun, formsLeft, recordsBegun } from '@/domain/local/waiting'
import { draftsNamed } from '@/kit/saving/keptDraft'
import { filesIn } from '@/kit/photos/draftFiles'
import { client, localFile, settled, sheet, signIn, tapQuestion, tapSheet } from './client'
import { deleteUnsent, tapUnsent } from './forms'
import { allStates, type Opening } from './states'

// Every form that is opened for a stored record: a colleague deletes that, and the phone still has what was entered. From
// the home the user learns that it is gone, and can throw away all that was kept.

/** The record of a screen, and what that belongs to; users, offices and companies stay. */
const idsIn = (params: object) => JSON.stringify(params).match(/(?<=")(?![uoc]-)[a-z]+-[\w@-]+(?=")/gi) ?? []
/** What has been deleted: the servers look for it in vain. */
let gone: readonly string[] = []
function connect() {
  const absent = (text: string) =>
    gone.reduce((all, id) => all.replaceAll(encodeURIComponent(id), 'absent').replaceAll(id, 'absent'), text)
  const send = transports.web
  transports.web = transports.native = async sent => {
    const { url, body } = sent
    if (typeof body === 'string' || !body) return send({ ...sent, url: absent(url), body: body && absent(body) })
    // a photo does not go up as long as its record is there, and then nobody takes it
    return gone.length ? { status: 200, text: '{"status":"9","flag":"记录不存在"}' } : { status: -1, text: '' }
  }
}

/** Draws the screen on top. */
async function draw() {
  const page = document.createElement('div')
  const app = createApp(ScreenFrame, { open: stack.at(-1)! })
  // there is no canvas here: what fails to be drawn, the browser tests see
  app.config.errorHandler = () => {}
  app.mount(page)
  await settled()
  const fields = () =>
    [...page.querySelectorAll<HTMLInputElement>('input, textarea')].filter(
      field => !field.readOnly && !field.disabled && !field.closest('.van-search'),
    )
  return { page, fields, close: () => app.unmount() }
}
/** The phone ends the client, which then starts anew with what it has written down. */
async function restart(close: () => void) {
  const [stored, files] = [{ ...localStorage }, new Map(client.files)]
  close()
  await settled()
  localStorage.clear()
  Object.assign(localStorage, stored)
  client.files = files
  for (const list of Object.values(feedback)) list.length = 0
  await reloadOutbox()
  gotoNamed('index')
}

const typed = '12'
/** Types into each field, and takes a photo. */
async function fillIn({ as, name, params }: Opening) {
  localStorage.clear()
  client.files.clear()
  signIn(as)
  gotoNamed('index')
  gotoNamed(name, { ...params(client.world) })
  const { page, fields, close } = await draw()
  for (const field of fields()) {
    field.value = typed
    for (const event of ['input', 'change', 'blur']) field.dispatchEvent(new Event(event, { bubbles: true }))
  }
  const camera = page.querySelector<HTMLElement>('.photos-add')
  if (!camera && !fields().length) return close()
  camera?.click()
  await settled()
  if (sheet()?.includes('相机')) await tapSheet('相机')
  await restart(close)
}
/** What is wrong with what the user sees who goes on with the record. */
async function goOn() {
  const row = await tapUnsent(formsBegun(), '继续填写')
  const form = stack.at(-1)!
  const { page, fields, close } = await draw()
  while (feedback.questions.length) await tapQuestion(feedback.questions.at(-1)!.ok)
  const isFilled = fields().some(field => field.value === typed)
  // he has read why, and is at the home again
  const isSentBack = stack.at(-1) !== form
  const says = page.textContent
  await restart(close)
  const isTold = isFilled || isSentBack || says.includes('未提交的')
  return [...(isTold ? [] : [`says ${says}`]), ...(/undefined|NaN|\[object/.test(row) ? [`is listed as ${row}`] : [])]
}
/** What is left after he has thrown all of it away. */
async function throwAway() {
  const taken = draftsNamed('').flatMap(filesIn)
  await deleteUnsent(formsBegun)
  const sent = outbox.entries.filter(({ file }) => taken.some(one => one.file === file))
  // a photo that goes up for the record by itself is in no form: it is listed when the server has refused it
  await sendWaiting()
  await deleteUnsent(formsLeft)
  // a decision that was not taken is none of the user's records
  const drafts = draftsNamed('').filter(({ decides }) => !decides)
  // what is the user's own, such as a document, stays on the phone
  const files = [...client.files.keys()].filter(file => !taken.some(one => one.keep && one.file === file))
  return [
    ...drafts.map(({ name }) => `leaves ${name}`),
    ...sent.map(({ file }) => `still sends ${file}`),
    ...files.map(file => `leaves ${file}`),
    ...(recordsBegun() ? ['is counted'] : []),
  ]
}

test('what was entered for a record that is gone can be thrown away from the home', async () => {
  await qavdb.ready()
  connect()
  client.script.takePhoto = client.script['Camera takePicture'] = () => localFile(`${client.world.newId()}.jpg`)
  const states = (await allStates()).filter(({ params }) => idsIn(params(client.world)).length)
  await Promise.all(states.map(({ name }) => stateOf(name).load()))
  const faults: string[] = []
  let forms = 0
  for (const state of states) {
    gone = []
    await fillIn(state)
    gone = idsIn(state.params(client.world))
    if (!recordsBegun()) continue
    forms++
    const found = [...(formsBegun().length ? await goOn() : []), ...(await throwAway())]
    faults.push(...found.map(fault => `${state.name} ${fault}`))
  }
  expect(faults).toEqual([])
  expect(forms).toBeGreaterThan(100)
}, 300_000)
