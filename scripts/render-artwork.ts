/** Writes the logo's drawings as files, for the places that can't import the kit: the splash, the browser tab and the application icon. */
import { writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { browserOrExplain } from '../desktop/find-browser.ts';
import { artworkColors, markOnDark, markOnLight } from '../ui/kit/logo/artwork.ts';

const root = resolve(import.meta.dirname, '..');
const mark = markOnDark.replace(/^<svg[^>]*>|<\/svg>$/g, '');
// The rings weigh more towards their shared corner, so the figure stands a little to the upper right of the centre.
const icon =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 512 512">' +
  `<rect x="24" y="24" width="464" height="464" rx="108" fill="${artworkColors['ink-navy']}"/>` +
  `<g transform="translate(114 98) scale(1.5)">${mark}</g></svg>`;

for (const [name, svg] of Object.entries({ mark: markOnLight, 'mark-on-dark': markOnDark, icon })) {
  const titled = svg.replace('>', '><title>Corvalen</title>');
  writeFileSync(resolve(root, `ui/public/${name}.svg`), `${titled}\n`);
}

const browser = await chromium.launch({ executablePath: browserOrExplain() });
try {
  const page = await browser.newPage({ viewport: { width: 512, height: 512 } });
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${icon}`);
  await page.screenshot({ path: resolve(root, 'build-assets/icon.png'), omitBackground: true });
} finally {
  await browser.close();
}
