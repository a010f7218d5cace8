/** One symptom of the standard risk library with everything above it. */
export type LibraryEntry = ReturnType<typeof entry>

/** Facility / device type / device / part / kind of risk: symptoms, each with its grade. */
const library = `
线路本体/绝缘子/瓷绝缘子/伞裙/破损: 伞裙破损1片=1, 伞裙破损3片以上=3
线路本体/绝缘子/瓷绝缘子/钢帽/锈蚀: 钢帽表面锈蚀=1, 钢帽锈蚀见麻坑=2
线路本体/绝缘子/复合绝缘子/芯棒/发热: 芯棒局部发热=2, 芯棒外露=3
线路本体/杆塔/角钢塔/塔材/变形: 斜材轻微弯曲=1, 主材弯曲=3
线路本体/杆塔/角钢塔/螺栓/缺失: 螺栓缺失5颗以内=1, 螺栓缺失5颗以上=2
线路本体/导地线/导线/线股/断股: 断股1股=2, 断股3股以上=3
通道环境/保护区/树木/超高树/安全距离: 距导线不足6米=2, 距导线不足4米=3
通道环境/保护区/施工/大型机械/外力破坏: 吊车在保护区外作业=1, 吊车在保护区内作业=3
未知/未知/未知/未知/未知: 未知=4`

/**
 * The grade is the index, so '3' gives 危急; the empty first place keeps the count starting at 1.
 */
const grades = ['', '一般', '严重', '危急', '其他']
function entry(path: string[], describe: string, grade: string, at: string) {
  // An id joins all names down to its level, so equal names under different parents stay apart,
  // even the five 未知 of the last line.
  const id = (depth: number) => `k-${path.slice(0, depth).join('-')}`
  return {
    id: `k-${at}`,
    describe,
    grade,
    gradeStr: grades[Number(grade)],
    dangerId: id(5),
    dangerName: path[4],
    partId: id(4),
    partName: path[3],
    deviceId: id(3),
    deviceName: path[2],
    deviceTypeId: id(2),
    deviceTypeName: path[1],
    facilitieId: id(1),
    facilitieName: path[0],
    mainId: id(3),
    mainName: `${path[1]} ${path[2]}`,
  }
}
/**
 * Runs as the module loads, so library and grades must be declared above it. Without trim the
 * empty first line would have no symptoms to split.
 */
export const entries = library
  .trim()
  .split('\n')
  .flatMap((line, row) => {
    const [path, symptoms] = line.split(': ')
    return symptoms.split(', ').map((symptom, index) => {
      const [describe, grade] = symptom.split('=')
      // The second symptom of the first line becomes 'k-0-1' with grade '3'. Moving lines or
      // symptoms changes these ids.
      return entry(path.split('/'), describe, grade, `${row}-${index}`)
    })
  })
