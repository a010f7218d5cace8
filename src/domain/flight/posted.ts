import { qavdb } from '@/core/database'
import { table } from '@/core/tables'
import type { FlightPost } from './assumed'

// A flight's record goes up anew whenever its post would say something else than the server has last been told: a photo
// has gone up or got its part, the flight was finished, a defect was entered. Nobody has to announce such a change.

/** The posts that were sent of a record, as texts; `taken` is "1" for the one that the server has accepted. */
const posts = table('flight_post', { id: 'id', said: 'text', taken: 'text' }, { indexes: [['id']] })

/** By this two posts are compared. The track changes only with the rest, and the folder is another in each run. */
const saying = ({ points: _points, fileFolder: _folder, ...post }: FlightPost) => JSON.stringify(post)

// a full phone must still be able to upload: that is how it gets its room back
const tolerated = (failure: unknown) => console.warn('post not noted', failure)

/** The server knows just this of the record. */
export const isTold = async (post: FlightPost) =>
  (await posts.count({ id: post.id, said: saying(post), taken: '1' })) > 0

/** Notes that a post sets out. True when no other was ever sent: a server that has the record has just this. */
export async function sayingFirst(post: FlightPost) {
  const said = saying(post)
  const others = (await posts.all({ id: post.id })).filter(one => one.said !== said)
  await qavdb
    .transaction([
      posts.remove({ id: post.id, said }),
      posts.update({ id: post.id }, { taken: undefined }),
      posts.insert({ id: post.id, said }),
    ])
    .catch(tolerated)
  return !others.length
}
/** The server has it. Its defects leave the phone then, and so it is noted as the next post will be: without them. */
export const nowTold = (post: FlightPost) =>
  qavdb
    .transaction([
      posts.remove({ id: post.id }),
      posts.insert({ id: post.id, said: saying({ ...post, dangers: [] }), taken: '1' }),
    ])
    .catch(tolerated)
export const forgetPosts = (id: string[]) => qavdb.transaction([posts.remove({ id })]).catch(tolerated)
