/** What the office examines its people in: type, question, right answer. */
type Question = [type: string, content: string, answer: string]
/**
 * The form of the answer follows the type: one letter for '1', the letters of the right options
 * joined in order for '2', '1' or '0' for true or false in '3', and model text for '4' and '6'.
 */
const given: Question[] = [
  ['1', '220kV带电作业时，人身与带电体的安全距离不得小于多少？\nA. 1.0m\nB. 1.5m\nC. 1.8m\nD. 3.0m', 'C'],
  ['1', '巡线人员发现导线断落地面，应防止行人靠近断线点多少米以内？\nA. 4m\nB. 6m\nC. 8m\nD. 10m', 'C'],
  ['1', '安全带的静负荷试验周期是多久？\nA. 三个月\nB. 半年\nC. 一年\nD. 两年', 'C'],
  ['2', '杆塔上作业前应检查哪些项目？\nA. 杆根、基础牢固\nB. 拉线完好\nC. 登高工具合格\nD. 脚钉齐全牢固', 'ABCD'],
  ['2', '哪些天气不得进行带电作业？\nA. 雷电\nB. 风力大于5级\nC. 晴，微风\nD. 雨、雪、雾', 'ABD'],
  ['3', '雷雨天气巡视线路时，可以靠近避雷针和避雷器。', '0'],
  ['3', '单人夜间巡线时应沿线路外侧进行，大风时应沿线路上风侧前进。', '1'],
  ['3', '装设接地线时应先接接地端，后接导线端。', '1'],
  ['4', '简述保证安全的技术措施。', '停电、验电、接地、使用个人保安线、悬挂标示牌和装设遮栏（围栏）'],
  ['6', '填写一张更换耐张绝缘子的第一种工作票，并拍照上传。', '工作票各栏填写完整，安全措施齐全'],
]
/**
 * Ids come from the position, so the first is question-1; a question inserted higher up shifts the
 * ids below it.
 */
export const bank = given.map(([questionTypeId, content, questionAnswer], at) => ({
  id: `question-${at + 1}`,
  questionTypeId,
  content,
  questionAnswer,
}))
