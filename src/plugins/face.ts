import { command, record } from './command'

export interface FaceAnswer {
  status?: string
  groupId?: string
}
const faceCommand = async (operation: string, person = '', groupId = '', groupName = '', image = '') =>
  record<FaceAnswer>(await command(15, operation, person, groupId, groupName, image))
/** The face recognition kit; a person is known as "QAV_" and the login name. */
export const face = {
  createGroup: (person: string, groupName: string) => faceCommand('1', person, '', groupName),
  deleteGroup: (groupId: string, person?: string) => faceCommand('2', person, groupId),
  register: (person: string, company: string, image: string) => faceCommand('3', person, '', company, image),
  unregister: (person: string, company?: string) => faceCommand('4', person, '', company),
  join: (person: string, groupId: string, groupName: string) => faceCommand('5', person, groupId, groupName),
  leave: (person: string, groupId: string, company?: string) => faceCommand('6', person, groupId, company),
  /** Compares the face in front of the phone with the person's model in the group. */
  recognise: (person: string, groupId: string) => faceCommand('7', person, groupId),
}
