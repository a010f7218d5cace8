import type { World } from './world'

/** What the terminal says when the demo starts: who can log in. */
export const whoLogsIn = ({ people }: World) =>
  [
    '  Choose 泉城供电公司 (for gaolin 岱东省电力公司), and log in with one of these names and the password 123456:',
    ...people.map(
      person => `    ${person.loginName.padEnd(10)} ${person.empName}  ${person.office.name} ${person.positionName}`,
    ),
    '  泉城供电公司(运检版) runs the O&M edition: the same people, with its own reports and reviews of defects and hazards.',
  ].join('\n')
