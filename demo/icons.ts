/** What a menu's picture shows, by the words in its name; the first row that fits counts. */
const shapes: [word: RegExp, path: string][] = [
  [/录屏/, 'M3 4.5h18v12H3zM8 20.5h8M12 8.2a2.3 2.3 0 1 0 .01 0'],
  [
    /飞行/,
    'M9 9l6 6M15 9l-6 6M6.5 3.8a2.7 2.7 0 1 0 .01 0M17.5 3.8a2.7 2.7 0 1 0 .01 0M6.5 14.8a2.7 2.7 0 1 0 .01 0M17.5 14.8a2.7 2.7 0 1 0 .01 0',
  ],
  [/看板|分析|统计/, 'M3.5 20.5h17M7 16.5v-5M12 16.5v-9M17 16.5V4'],
  [/随手拍/, 'M3 7.5h4l2-3h6l2 3h4v12H3zM12 9.8a3.4 3.4 0 1 0 .01 0'],
  [/随手记|修改/, 'M4 20l1.2-4.6L16 4.6 19.4 8 8.6 18.8zM13.5 7.1l3.4 3.4'],
  [/压接/, 'M2.5 12h19M12 2.5v6M9.2 6 12 8.8 14.8 6M12 21.5v-6M9.2 18l2.8-2.8 2.8 2.8'],
  [/智能签到/, 'M12 21.5S5 15.5 5 10a7 7 0 0 1 14 0c0 5.5-7 11.5-7 11.5zM9 10l2.2 2.2L15.2 8'],
  [/导航/, 'M12 3l7 17.5-7-4-7 4z'],
  [/附近|校验|隐患点/, 'M12 5.5a6.5 6.5 0 1 0 .01 0M12 2.5v5M12 16.5v5M2.5 12h5M16.5 12h5'],
  [/维护/, 'M20.5 6.5l-3 3-3-3 3-3a5 5 0 0 0-6.3 6.3L4 17l3 3 7.2-7.2a5 5 0 0 0 6.3-6.3z'],
  [/运检站/, 'M4 20.5V9.5l8-5.5 8 5.5v11zM9.5 20.5v-6h5v6'],
  [/线路/, 'M5 21V4M2.5 7.5h5M19 21V4M16.5 7.5h5M5 7.5c4 6 10 6 14 0'],
  [/通道/, 'M8.5 3.5 4 20.5M15.5 3.5l4.5 17M12 4v3M12 10.5v3M12 17v3.5'],
  [/签名/, 'M3 15.5c3.5 0 4-10.5 7-10.5s-1.5 10 1.5 10 2.5-4.5 4.5-4.5.5 4 5 4M3 20.5h18'],
  [/通讯录/, 'M6 3h13.5v18H6zM3.5 8H8M3.5 12H8M3.5 16H8M13 7.5a2 2 0 1 0 .01 0M10 16c0-4 6-4 6 0'],
  [/视频/, 'M3 6.5h12v11H3zM15 11l6-3.5v9L15 13'],
  [/通讯/, 'M3.5 4.5h17v12H12l-4.5 4v-4h-4zM8 9h8M8 12.5h5'],
  [/消息/, 'M6 17v-6a6 6 0 0 1 12 0v6l1.5 1.5h-15zM10 21.5h4M12 5V3'],
  [/个人/, 'M12 3.5a4 4 0 1 0 .01 0M4 20.5c0-5 3.5-6.5 8-6.5s8 1.5 8 6.5'],
  [/设置/, 'M3.5 7.5h9M17.5 7.5h3M3.5 16.5h3M11.5 16.5h9M15 5a2.5 2.5 0 1 0 .01 0M9 14a2.5 2.5 0 1 0 .01 0'],
  [/审核|申请/, 'M6 3h9l4 4v14H6zM15 3v4h4M9 14l2.2 2.2L15.5 12'],
  [/待办|任务/, 'M3.5 6.5 5 8l3-3M3.5 12.5 5 14l3-3M3.5 18.5 5 20l3-3M11.5 6.5h9M11.5 12.5h9M11.5 18.5h9'],
  [/上报/, 'M12 3.5 21.5 20h-19zM12 9.5v5M12 17v.5'],
  [/./, 'M12 3 7.5 21M12 3l4.5 18M5 8h14M6 13h12M8.5 17l6.5-4M15.5 17 9 13'],
]
/**
 * Order decides here as well: `隐患点飞行` fits both of the first two rows and gets the colour of `飞行`.
 * Put narrow words above wide ones, and leave `/./` last, since it fits any ordinary name and
 * would hide the rows below it. A new word in `shapes` needs no row here; its menu then takes the
 * last colour.
 */
const colours: [word: RegExp, colour: string][] = [
  [/飞行/, '#0b6b6b'],
  [/隐患|风险|上报/, '#b3261e'],
  [/缺陷/, '#a85200'],
  [/台账|杆塔|运检站/, '#12713b'],
  [/通讯|消息|视频|签名|个人|设置|待办/, '#4b5a8a'],
  [/./, '#0b4f8a'],
]
/**
 * Colour and shape are looked up apart, so one name may stop at different words: `飞行录屏` takes the
 * screen from `录屏` but the colour from `飞行`, and `台账变动申请` the sheet from `申请` but the green from
 * `台账`. The patterns must not get the `g` flag, because `test` would then remember its position
 * and miss on a later call. An empty name fits no row and gives an empty text.
 */
const fitting = (rows: [RegExp, string][], name: string) => rows.find(([word]) => word.test(name))?.[1] ?? ''

/** A menu's picture, which the real server has from its own people. */
export const menuPicture = (name: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48"><rect width="48" height="48" rx="12" fill="${fitting(colours, name)}"/><path transform="translate(9 9) scale(1.25)" d="${fitting(shapes, name)}" fill="none" stroke="#fff" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round"/></svg>`
