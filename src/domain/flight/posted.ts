import { qavdb } from '@/core/database'
import { table } from '@/core/tables'
import { dangersOf, flightDangerFiles, flightPhotos, type FlightRow, type PhotoRow } from '@/domain/local/flights'
import type { FlightPost, NamedPhoto } from './assumed'

// A flight's record goes up anew whenever its post would say something else than the server has last been told: a photo
// has gone up or got its part, the flight was finished, a defect was entered. Nobody has to announce such a change.

const sentPhoto = ({
  id,
  refilename,
  partcode,
  partname,
  taketime,
}: Partial<PhotoRow> & { id: string }): NamedPhoto[] =>
  refilename ? [{ id, imgName: refilename, partCode: partcode, partname, takeTime: taketime }] : []

/**
 * The defects that go with a record: at first those whose photos are all up. Once the record's `full` photos are up,
 * the other defects go too, unless a photo of theirs is still on the drone: a defect goes up only once, and would never
 * get that photo.
 */
async function dangersToSend(record: FlightRow, ofRecord: PhotoRow[], full: boolean) {
  const onDrone = ofRecord.filter(photo => !photo.filepath).map(photo => photo.id)
  const dangers: FlightPost['dangers'] = []
  for (const danger of await dangersOf(record)) {
    const copies = await flightDangerFiles.all({ opid: danger.id })
    const lacking = copies.filter(copy => !copy.refilename)
    if (lacking.length && (!full || lacking.some(copy => onDrone.includes(copy.opfileId)))) continue
    dangers.push({ ...danger, photos: copies.flatMap(copy => sentPhoto({ ...copy, id: copy.opfileId })) })
  }
  return dangers
}
/** What the server is told of a record, but for its track; `full` says that its full photos have gone up. */
export async function postOf(
  { upload_flag: _, ...record }: FlightRow,
  { full, fileFolder }: { full: boolean; fileFolder: string },
): Promise<FlightPost> {
  const photos = await flightPhotos.all({ opid: record.id })
  return {
    ...record,
    uploadType: full ? 2 : 1,
    fileFolder,
    photos: photos.flatMap(sentPhoto),
    points: [],
    dangers: await dangersToSend(record, photos, full),
  }
}

/** The posts that were sent of a record, as texts; `taken` is "1" for the one that the server has accepted. */
const posts = table('flight_post', { id: 'id', said: 'text', taken: 'text' }, { indexes: [['id']] })

/** What two posts are compared by: all but the track, which changes only with the rest, and the folder of the run. */
const comparable = ({ points: _points, fileFolder: _folder, ...post }: FlightPost) => JSON.stringify(post)

// a post that cannot be noted does not stop the upload: uploading is how a full phone gets its room back
const tolerated = (failure: unknown) => console.warn('post not noted', failure)

/** Whether the server has already accepted a post that says the same. */
export const isAccepted = async (post: FlightPost) =>
  (await posts.count({ id: post.id, said: comparable(post), taken: '1' })) > 0

/**
 * Notes that a post is about to be sent. Returns true when no other post of the record has been sent before: if the
 * server then lists the record, it has it from this post.
 */
export async function noteSending(post: FlightPost) {
  const said = comparable(post)
  const others = (await posts.all({ id: post.id })).filter(sent => sent.said !== said)
  await qavdb
    .transaction([
      posts.remove({ id: post.id, said }),
      posts.update({ id: post.id }, { taken: undefined }),
      posts.insert({ id: post.id, said }),
    ])
    .catch(tolerated)
  return !others.length
}
/**
 * Notes that the server has accepted a post. Its defects leave the phone now, and the next post will be without them:
 * so this one is noted without them too, or the two would differ.
 */
export const noteAccepted = (post: FlightPost) =>
  qavdb
    .transaction([
      posts.remove({ id: post.id }),
      posts.insert({ id: post.id, said: comparable({ ...post, dangers: [] }), taken: '1' }),
    ])
    .catch(tolerated)
export const forgetPosts = (id: string[]) => qavdb.transaction([posts.remove({ id })]).catch(tolerated)
