import { context } from '@/core/context'
import { alert, showToastTop, toast } from '@/core/feedback'
import { viewPictures } from '@/kit/viewer/viewer'
import { files } from '@/plugins/files'

/** A picture's full address; some clients send only its path on the chat server. */
export const pictureAddress = (address: string) =>
  address.startsWith('/') ? `http://${context.serveIP}:${context.servePort}${address}` : address

/** Shows a picture over the whole screen; pressed long, it is saved to the phone. */
export const showBigImage = (address: string) =>
  viewPictures([address], 0, picture => onhold(savedName(picture), picture))

/** A new file name for each copy that is saved. */
function savedName(address: string) {
  const [name, extension = 'jpg'] = address.split(/[?#]/)[0].split('/').pop()!.split('.')
  return `${name}${Date.now()}.${extension}`
}
/** Saves a picture where the phone's gallery finds it; answers whether that went well. */
export async function onhold(name: string, address: string) {
  try {
    const answer = await fetch(address)
    if (!answer.ok) throw new Error(String(answer.status))
    await files.publish(`DCIM/Camera/${name}`, await answer.blob())
  } catch {
    toast('图片保存失败!', 'middle')
    return false
  }
  showToastTop('图片已保存到本地')
  void alert('保存图片', '图片保存成功')
  return true
}
