/*
 * Draws channels on the map's `channels` layer, giving each mark the content of the window that
 * describes it.
 */
import type { Channel } from '@/domain/towers/records'
import { type FieldMap, point } from '@/kit/map/map'
import { channelPicture } from '@/domain/maps/pictures'
import { daohangAction, textOr, type MapWindow } from '@/domain/maps/windows'

/**
 * With `startNo` 001 and `endNo` 010 the section reads `#001至#010`. Without a start the whole
 * section is `未知`, even if an end is known; without an end only the `#` follows `至`.
 */
function channelWindow(channel: Channel): MapWindow {
  const { signLng, signLat, startNo, endNo, distance } = channel
  const name = textOr(channel.name, '未知')
  return {
    title: '通道信息',
    channel: channel.id,
    lines: [
      name,
      `通道类型:${textOr(channel.channelTypeStr, '未知')}`,
      `杆塔区段:${textOr(startNo, '') ? `#${startNo}至#${textOr(endNo, '')}` : '未知'}`,
      `签到杆塔号:#${textOr(channel.siginTowerNo, '未知')}`,
      `距离:${textOr(distance, '') ? `${distance}米` : '未知'}`,
      `二级负责人:${textOr(channel.twomasterName, '未知')}`,
    ],
    links: [daohangAction(signLng, signLat, name)],
  }
}

export function drawTongdaoPoint(map: FieldMap, channels: readonly Channel[]) {
  // `flatMap` lets a channel without a usable point vanish by returning an empty array.
  const marks = channels.flatMap(channel => {
    const at = point(channel.signLng, channel.signLat)
    const { id } = channel
    const label = textOr(channel.name, '未知')
    return at ? [{ id, at, picture: channelPicture, label, data: channelWindow(channel) }] : []
  })
  map.layer('channels').put(marks)
}
