/**
 * A phone for the demo: it stands at a tower and can walk along a line by itself, and its network can be switched off.
 * It takes the place of the browser's own position. The page is served with it at "/?phone".
 *
 *     demoPhone.moveTo(117.05, 36.66)     demoPhone.walk('l-qd')     demoPhone.stop()     demoPhone.online(false)
 */
;(() => {
  const lines = window.demoLines
  const metresASecond = 15
  const metres = (a, b) =>
    Math.hypot((b[0] - a[0]) * Math.cos((a[1] * Math.PI) / 180), b[1] - a[1]) * (Math.PI / 180) * 6371008

  // ---- where it is --------------------------------------------------------------------------------------------------
  const kept = JSON.parse(sessionStorage.getItem('demoPhone') ?? '{}')
  let line = lines.find(one => one.id === kept.line) ?? lines.find(one => one.id === 'l-qd') ?? lines[0]
  let next = kept.next ?? 1
  let at = kept.at ?? line.towers[0].at
  let heading = null
  let speed = 0
  let walking

  const watchers = new Map()
  let lastWatcher = 0
  const position = () => ({
    timestamp: Date.now(),
    coords: {
      longitude: at[0],
      latitude: at[1],
      accuracy: 8,
      altitude: Math.round(90 + 30 * Math.sin(at[1] * 900)),
      altitudeAccuracy: 5,
      heading,
      speed,
    },
  })
  const geolocation = {
    getCurrentPosition: tell => void setTimeout(() => tell(position()), 200),
    watchPosition(tell) {
      watchers.set(++lastWatcher, tell)
      setTimeout(() => tell(position()), 200)
      return lastWatcher
    },
    clearWatch: id => void watchers.delete(id),
  }
  function go(to) {
    if (metres(at, to) > 0) {
      heading = (Math.atan2((to[0] - at[0]) * Math.cos((at[1] * Math.PI) / 180), to[1] - at[1]) * 180) / Math.PI
      heading = (heading + 360) % 360
    }
    at = to
    sessionStorage.setItem('demoPhone', JSON.stringify({ line: line.id, next, at }))
    for (const tell of watchers.values()) tell(position())
    show()
  }
  function step() {
    const aim = line.towers[next]
    if (!aim) return demoPhone.stop()
    const left = metres(at, aim.at)
    if (left > metresASecond) {
      const share = metresASecond / left
      return go([at[0] + (aim.at[0] - at[0]) * share, at[1] + (aim.at[1] - at[1]) * share])
    }
    next++
    go(aim.at)
  }

  // ---- whether it is connected --------------------------------------------------------------------------------------
  let connected = true
  const { fetch } = window
  window.fetch = (what, options) =>
    connected || /^(blob|data):/.test(String(what)) ? fetch(what, options) : Promise.reject(new TypeError('no network'))
  const { send } = XMLHttpRequest.prototype
  XMLHttpRequest.prototype.send = function (body) {
    if (connected) return send.call(this, body)
    setTimeout(() => this.dispatchEvent(new ProgressEvent('error')), 50)
  }

  const demoPhone = {
    /** Stands at a point, longitude first. */
    moveTo(longitude, latitude) {
      demoPhone.stop()
      go([longitude, latitude])
    },
    /** Walks along a line, from the tower that is nearest. */
    walk(lineId = line.id) {
      demoPhone.stop()
      line = lines.find(one => one.id === lineId) ?? line
      const away = line.towers.map(tower => metres(at, tower.at))
      const nearest = away.indexOf(Math.min(...away))
      if (away[nearest] > 1000) at = line.towers[nearest].at
      next = nearest + 1
      speed = metresASecond
      walking = setInterval(step, 1000)
      go(at)
    },
    stop() {
      clearInterval(walking)
      walking = undefined
      speed = 0
      show()
    },
    online(on) {
      if (on === connected) return
      connected = on
      dispatchEvent(new Event(on ? 'online' : 'offline'))
      show()
    },
  }
  window.demoPhone = demoPhone
  Object.defineProperties(navigator, {
    geolocation: { value: geolocation },
    onLine: { get: () => connected },
    // the shell runs on Android: push messages and full positions come only there
    userAgent: { value: navigator.userAgent.replace(/\(.*?\)/, '(Linux; Android 14; demo)') },
  })

  // ---- what it shows: a narrow tab at the edge, and behind it the controls ------------------------------------------
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'open' })
  root.innerHTML = `
    <style>
      div { position: fixed; z-index: 5000; left: 0; top: 42%; display: flex; font: 14px/1.3 sans-serif; color: #fff }
      button, select { min-height: 36px; padding: 0 10px; border: 0; border-radius: 6px; font: inherit }
      section { display: grid; gap: 6px; width: 200px; padding: 10px; border-radius: 0 10px 10px 0; background: #14202bf0 }
      section[hidden] { display: none }
      #tab { align-self: start; padding: 6px 2px; border-radius: 0 8px 8px 0; background: #14202b99; color: #fff;
             font-size: 11px; writing-mode: vertical-rl }
    </style>
    <div>
      <section hidden>
        <span id="place"></span>
        <select aria-label="线路"></select>
        <button id="walk"></button>
        <button id="next">到下一基塔</button>
        <button id="net"></button>
      </section>
      <button id="tab">演示手机</button>
    </div>`
  const part = name => root.querySelector(name)
  part('select').append(...lines.map(({ id, name }) => new Option(name, id)))
  part('#tab').onclick = () => {
    part('section').hidden = !part('section').hidden
  }
  part('select').onchange = event => {
    line = lines.find(one => one.id === event.target.value)
    next = 1
    demoPhone.moveTo(...line.towers[0].at)
  }
  part('#walk').onclick = () => (walking ? demoPhone.stop() : demoPhone.walk())
  part('#next').onclick = () => {
    const tower = line.towers[next % line.towers.length]
    next = line.towers.indexOf(tower) + 1
    demoPhone.moveTo(...tower.at)
  }
  part('#net').onclick = () => demoPhone.online(!connected)
  function show() {
    const near = line.towers.reduce((best, tower) => (metres(at, tower.at) < metres(at, best.at) ? tower : best))
    part('#place').textContent = `距${line.name}${near.no}号塔${Math.round(metres(at, near.at))}米`
    part('select').value = line.id
    part('#walk').textContent = walking ? '停下' : '沿线行走'
    part('#net').textContent = connected ? '断开网络' : '恢复网络'
  }
  show()
  addEventListener('DOMContentLoaded', () => document.body.append(host))
})()
