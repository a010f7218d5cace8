/*
 * Opens the demo first, closes phones after each test, the demo last.
 */
import { afterAll, afterEach, beforeAll } from 'vitest'
import { closeDemo, closePhones, openDemo } from './browser'

beforeAll(openDemo)
afterEach(closePhones)
afterAll(closeDemo)
