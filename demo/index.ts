import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type Answers, joinAnswers, type Server } from './answers'

/** Every file in a feature's folder is loaded: it adds its answers, its menus and its share of the world. */
const files: [name: string, exported: Record<string, Answers | undefined>][] = []
for (const name of readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' }).sort()) {
  if (!/[\\/].+(?<!\.test)\.ts$/.test(name)) continue
  files.push([name, await import(/* @vite-ignore */ pathToFileURL(join(import.meta.dirname, name)).href)])
}

/** All answers of the stand-in servers. Each server knows only its own. */
export const answers: Record<Server, Answers> = {
  main: joinAnswers(files.map(([name, { answers }]) => [name, answers])),
  cloud: joinAnswers(files.map(([name, { cloudAnswers }]) => [name, cloudAnswers])),
  other: joinAnswers(files.map(([name, { otherAnswers }]) => [name, otherAnswers])),
}
