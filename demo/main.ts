import { fileURLToPath } from 'node:url'
import { serve } from './server'

const site = process.env.SITE ?? fileURLToPath(new URL('../dist', import.meta.url))
const { url, world } = await serve(site, Number(process.env.PORT ?? 8080))
console.log(`\n  ${url}\n`)
console.log(`  ${url}/?phone  with a phone that stands at a tower and walks along the line\n`)
console.log(
  '  Choose 泉城供电公司 (for gaolin 岱东省电力公司), and log in with one of these names and the password 123456:',
)
for (const { loginName, empName, positionName, office } of world.people) {
  console.log(`    ${loginName.padEnd(10)} ${empName}  ${office.name} ${positionName}`)
}
