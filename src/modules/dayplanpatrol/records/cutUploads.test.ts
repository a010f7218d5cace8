import { expect, test, vi } from 'vitest'
import { qavdb } from '@/core/database'
import { http } from '@/core/http'
import { transports } from '@/core/transports'
import { dangerRecords } from '@/domain/local/dangers'
import { visits } from '@/domain/local/visits'
import { visits as visitsOf } from '../../../../demo/patrol/patrol'
import { dangers, recordFiles } from '../../../../demo/risk/dangers'
import { client, resetClient, signIn } from '../../../../test/client'
import { photo, send, through, waiting } from '../../../../test/waiting'

const lost = { status: -1, text: '' }
const fates = {
  'never arrives': lost,
  'arrives without its answer': lost,
  fails: { status: 500, text: 'failed' },
  'is refused': { status: 200, text: '{"status":"9","flag":"操作失败"}' },
}
type Fate = keyof typeof fates

/** Uploads a visit, with one of its requests cut, until nothing of it waits any more. */
async function upload(begunWithSignal: boolean, cut?: { at: number; fate: Fate }) {
  resetClient()
  signIn('liwei')
  await qavdb.ready()
  const ofServer = visitsOf(client.world)
  ofServer.length = 0
  const params = { opobjid: 'l-qd-002', userid: 'u-liwei', major: '1' }
  if (begunWithSignal) {
    await http({ method: 'post', url: '/xunshi/towerSignIn', params })
    ofServer[0].startedAt -= 3_600_000
  }
  await waiting.visit('002', [photo('a'), photo('b', { isdanger: '1' })])
  await waiting.problem('p1', '002', ['p1.jpg'])

  const requests: string[] = []
  const sends = transports.web
  transports.web = transports.native = async sent => {
    const at = requests.push(new URL(sent.url).pathname) - 1
    if (at !== cut?.at) return sends(sent)
    if (cut.fate.startsWith('arrives')) await sends(sent)
    return fates[cut.fate]
  }
  let tries = 0
  for (; tries < 4 && (await visits.count({ remark: null })); tries++) await through(send.visits(), '以后再说')
  for (let more = 0; more < 2 && (await dangerRecords.count()); more++) await through(send.dangers())
  transports.web = transports.native = sends
  const { opstatus, photos } = ofServer.at(-1)!
  const problems = dangers(client.world).filter(({ id }) => id === 'p1')
  const ofProblem = recordFiles(client.world).filter(({ opid }) => opid === 'p1')
  const whole = [opstatus, photos.length, problems.length, ofProblem.length, client.files.size]
  return { requests, tries, visits: ofServer.length, whole }
}

test.each([true, false])('a visit goes up whole, whichever request is cut (begun with signal: %s)', async begun => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { requests, ...uncut } = await upload(begun)
  expect(uncut).toEqual({ tries: 1, visits: 1, whole: ['2', 2, 1, 1, 0] })
  for (const [at, request] of requests.entries()) {
    for (const fate of Object.keys(fates) as Fate[]) {
      const { tries, visits, whole } = await upload(begun, { at, fate })
      expect.soft(whole, `${request} ${fate}`).toEqual(uncut.whole)
      expect.soft(tries, `${request} ${fate}`).toBeLessThan(3)
      // a server that does not say which visit is open, or does not end it, has two
      if (fates[fate] === lost) expect.soft(visits, `${request} ${fate}`).toBe(1)
    }
  }
})
