/*
 * Offers the face kit's group operations on a form with a group's name and id. Creating a group
 * fills in its id, which the other operations then use. These go through `withGroup`, which checks
 * the id, asks for consent where a question is given, and reports the outcome.
 */
import { context } from '@/core/context'
import { confirm, showToastTop } from '@/core/feedback'
import { face, type FaceAnswer } from '@/plugins/face'
import { keepEntered } from '@/kit/saving'
import { reactive } from 'vue'

/** The operations of the face kit's groups for one person, given by the id the kit knows him by. */
export function faceGroupCtrl({ item: person }: { item: string }) {
  const form = reactive({ groupName: '', groupId: '', result: '' })
  const kept = keepEntered({ form })

  async function creatGroup() {
    if (!form.groupName) return showToastTop('请填写组名')
    context.isDaohang = true // the face kit's own screen comes in front
    const answer = await face.createGroup(person, form.groupName)
    // Puts the new id into the form, so the group can be joined or deleted without typing it.
    // After a refusal the form stays as it was.
    if (answer.status === 'ok') Object.assign(form, { result: `${answer.groupId}(${person})`, groupId: answer.groupId })
  }
  // Makes the handler for a button. The id is read when the button is pressed, not when the
  // handler is made, and without a question the operation starts at once. Only an answer of 'ok'
  // marks the form as saved; after any other the entries still count as unsaved.
  const withGroup =
    (operation: (groupId: string) => Promise<FaceAnswer>, question = '') =>
    async () => {
      if (!form.groupId) return showToastTop('请填写组ID')
      if (question && !(await confirm('人脸组', question))) return
      context.isDaohang = true
      if ((await operation(form.groupId)).status !== 'ok') return showToastTop('操作失败')
      kept.saved()
      showToastTop('操作成功')
    }
  return {
    form,
    creatGroup,
    deleteGroupMember: withGroup(groupId => face.leave(person, groupId)),
    deleteGroup: withGroup(groupId => face.deleteGroup(groupId, person), '删除后全组人员都不能人脸登录，确定删除吗？'),
    addGroup: withGroup(groupId => face.join(person, groupId, form.groupName)),
  }
}
