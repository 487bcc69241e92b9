/*
 * Checks how one version's section and the body of all versions are cut out of a changelog with
 * CRLF line ends, first on a small sample, then on the real text.
 */
import { expect, test } from 'vitest';
import packageFile from '../../../package.json' with { type: 'json' };
import { changelogBody, changelogSection } from './changelog.ts';

const CHANGELOG = `# Changelog

What changed.

## 1.0.0-beta.46 — 2026-05-02

### Fixed

- **Faster.** Lists scroll.

## [1.0.0-beta.4] — 2026-03-01
Older.

## 1.0.0-beta.3 — 2026-02-01

## 1a0 — 2026-01-01
`.replaceAll('\n', '\r\n');

// Each row guards one way to match the wrong heading. `beta.4` must not stop at `beta.46`, which
// comes first, and may stand in brackets. `beta.3` has only blank lines under it and gives null.
// The dot in `1.0` is taken literally, so `1a0` is no match.
test.each([
  ['1.0.0-beta.46', '### Fixed\r\n\r\n- **Faster.** Lists scroll.'],
  ['1.0.0-beta.4', 'Older.'],
  ['1.0.0-beta.3', null],
  ['1.0', null],
])('the section of %s', (version, section) => {
  expect(changelogSection(version, CHANGELOG)).toBe(section);
});

test('the body begins at the newest version, or is the whole text', () => {
  expect(changelogBody(CHANGELOG).split('\r\n')[0]).toBe('## 1.0.0-beta.46 — 2026-05-02');
  expect(changelogBody('Nothing yet.')).toBe('Nothing yet.');
});

test('the running version has something to tell', () => {
  expect(changelogSection(packageFile.version)).toContain('### Added');
});
