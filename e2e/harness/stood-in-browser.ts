/**
 * Import it ahead of everything else, since Playwright reads its variables as it loads. The browser that it asks for is
 * then there and doesn't start, so that the installed one stands in and nothing is downloaded.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll } from 'vitest';

const cache = mkdtempSync(join(tmpdir(), 'corvalen-browsers-'));
afterAll(() => rmSync(cache, { recursive: true, force: true }));
process.env.PLAYWRIGHT_BROWSERS_PATH = cache;

const { chromium } = await import('playwright-core');
const browser = chromium.executablePath();
mkdirSync(dirname(browser), { recursive: true });
writeFileSync(browser, '');
mkdirSync(join(cache, `chromium_headless_shell-${/chromium-(\d+)/.exec(browser)?.[1]}`));
