import type { World } from './world'

/** What whoever starts the demo has to know. */
export const whoLogsIn = ({ people }: World) =>
  [
    '  Choose 泉城供电公司 (for gaolin 岱东省电力公司), and log in with one of these names and the password 123456:',
    ...people.map(one => `    ${one.loginName.padEnd(10)} ${one.empName}  ${one.office.name} ${one.positionName}`),
    '  泉城供电公司(运检版) runs the O&M edition: the same people, with its own reports and reviews of defects and hazards.',
  ].join('\n')
