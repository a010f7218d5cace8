// npm start: builds the client and serves it with the stand-in servers.
import { build, installPackages, tool } from './setup.mjs'

installPackages()
build()
tool('tsx/dist/cli.mjs', ['demo/main.ts'])
