import { BinaryReader, BinaryWriter, WireType } from '@bufbuild/protobuf/wire'

/**
 * What the chat server and its clients send each other: each WebSocket message is one `Model`, and the `content` of a
 * chat message is a `MessageBody` in its turn. Both are Protocol Buffers messages.
 */
export interface Model {
  version: string
  deviceid: string
  cmd: number
  sender: string
  receiver: string
  groupid: string
  msgtype: number
  flag: number
  platform: string
  platformversion: string
  token: string
  appkey: string
  timestamp: string
  sign: string
  content: Uint8Array
}
interface MessageBody {
  content: string
  type: number
  /** Where the server keeps the sound of a voice message. */
  pcContent: string
}

type Kind = 'string' | 'uint32' | 'bytes'
type Schema<M> = readonly (readonly [name: keyof M & string, kind: Kind])[]

/** A field's number is its place in the list. */
const model: Schema<Model> = [
  ['version', 'string'],
  ['deviceid', 'string'],
  ['cmd', 'uint32'],
  ['sender', 'string'],
  ['receiver', 'string'],
  ['groupid', 'string'],
  ['msgtype', 'uint32'],
  ['flag', 'uint32'],
  ['platform', 'string'],
  ['platformversion', 'string'],
  ['token', 'string'],
  ['appkey', 'string'],
  ['timestamp', 'string'],
  ['sign', 'string'],
  ['content', 'bytes'],
]
const messageBody: Schema<MessageBody> = [
  ['content', 'string'],
  ['type', 'uint32'],
  ['pcContent', 'string'],
]
const wireType = (kind: Kind) => (kind === 'uint32' ? WireType.Varint : WireType.LengthDelimited)

function encode<M>(schema: Schema<M>, message: Partial<M>): Uint8Array<ArrayBuffer> {
  const writer = new BinaryWriter()
  schema.forEach(([name, kind], index) => {
    const value = message[name] as string | number | Uint8Array | undefined
    if (!value || (typeof value === 'object' && !value.length)) return
    writer.tag(index + 1, wireType(kind))
    if (typeof value === 'number') writer.uint32(value)
    else if (typeof value === 'string') writer.string(value)
    else writer.bytes(value)
  })
  return writer.finish()
}
/** Throws when the bytes are no such message. */
function decode<M>(schema: Schema<M>, bytes: Uint8Array): M {
  const empty = { string: '', uint32: 0, bytes: new Uint8Array() }
  const message: Record<string, unknown> = Object.fromEntries(schema.map(([name, kind]) => [name, empty[kind]]))
  const reader = new BinaryReader(bytes)
  while (reader.pos < reader.len) {
    const [number, wire] = reader.tag()
    if (wire === WireType.EndGroup) break
    const [name, kind] = schema[number - 1] ?? []
    if (name && kind && wire === wireType(kind)) message[name] = reader[kind]()
    else reader.skip(wire, number)
  }
  return message as M
}
export const encodeModel = (message: Partial<Model>) => encode(model, message)
export const decodeModel = (bytes: Uint8Array) => decode(model, bytes)
export const encodeBody = (body: Partial<MessageBody>) => encode(messageBody, body)
export const decodeBody = (bytes: Uint8Array) => decode(messageBody, bytes)

/** Frame commands. A frame of any other number is a chat message too. */
export const cmd = { login: 1, heartbeat: 2, online: 3, offline: 4, message: 5 }
const msgtype = { login: 1, chat: 4 }

export const heartbeatAnswer = () => encodeModel({ cmd: cmd.heartbeat, msgtype: msgtype.chat })

/** The first frame on every new connection. */
export function loginFrame(userId: string, userAgent: string) {
  const [platform, platformversion] = webEngine(userAgent)
  const sender = { sender: userId, token: userId, platform, platformversion }
  return encodeModel({ version: '1.0', cmd: cmd.login, msgtype: msgtype.login, flag: 1, ...sender })
}

/** A chat message to a person (`receiver`) or to a group (`groupid`). */
export const chatFrame = (
  userId: string,
  to: Pick<Model, 'receiver'> | Pick<Model, 'groupid'>,
  body: Partial<MessageBody>,
) => {
  const sender = { sender: userId, token: userId }
  return encodeModel({ ...to, ...sender, cmd: cmd.message, msgtype: msgtype.chat, content: encodeBody(body) })
}

const engines: [name: string, mark: RegExp][] = [
  ['IE', /msie ([\d.]+)/],
  ['Firefox', /firefox\/([\d.]+)/],
  ['Chrome', /chrome\/([\d.]+)/],
  ['Opera', /opera.([\d.]+)/],
  ['Safari', /version\/([\d.]+).*safari/],
]
/** Name and version of the web view, both empty when it is none of the known ones. */
export function webEngine(userAgent: string): [name: string, version: string] {
  for (const [name, mark] of engines) {
    const version = mark.exec(userAgent.toLowerCase())?.[1]
    if (version) return [name, version]
  }
  return ['', '']
}
