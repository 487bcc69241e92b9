/*
 * Checks how loosely typed options become a complete plan and how that plan reads as YAML. The
 * planning cases list only what differs from one shared set of defaults, so a new field of the
 * plan has to be added there too.
 */
import { expect, test } from 'vitest';
import { parse } from 'yaml';
import { planProject, renderProjectConfig } from './scaffold-options.ts';

const FOLDER = '/work/My Design System';
const tokenRun = { prompt: 'Calm.', images: [] };
/**
 * `mds` comes from the last segment of `FOLDER`, "My Design System", so another folder name needs
 * another prefix here.
 */
const USUAL = {
  platform: 'react',
  styling: 'css',
  starterTokens: 'default',
  starterComponents: [],
  cssPrefix: 'mds',
  designMd: null,
  tokenRun: null,
};

// `toString` is a key that plain objects inherit, so its case fails if the packs are looked up
// without asking for own keys.
test.each([
  [undefined, {}],
  [{ platform: 'solid', styling: 'less', starterTokens: 'all', starterComponents: 'card', cssPrefix: 7 }, {}],
  [
    { styling: 'scss', cssPrefix: '' },
    { styling: 'scss', cssPrefix: '' },
  ],
  [{ cssPrefix: '--Acme UI' }, { cssPrefix: 'acme-ui' }],
  [{ starterComponents: ['card', 'toString', 'button'] }, { starterComponents: ['Card', 'Button'] }],
  [{ platform: 'vue', starterComponents: ['button'] }, { platform: 'vue' }],
  [{ inspiration: { designMd: ' \n', tokenRun } }, { tokenRun }],
  [
    { starterTokens: 'none', starterComponents: ['button'], inspiration: { designMd: '# Look', tokenRun } },
    { starterTokens: 'none', designMd: '# Look' },
  ],
])('%j', (options, differences) => {
  expect(planProject(FOLDER, options)).toEqual({ ...USUAL, ...differences });
});

test.each([
  [
    'mds',
    '# Corvalen project configuration.\n# See https://corvalen.app/docs/token-layout\ntokens:\n  cssPrefix: mds\n',
  ],
  ['', '# Corvalen project configuration.\n# See https://corvalen.app/docs/token-layout\n'],
])('the prefix "%s" in corvalen.yml', (cssPrefix, head) => {
  expect(renderProjectConfig(planProject(FOLDER, { cssPrefix }))).toBe(`${head}platforms:\n  default: react\n`);
});

// Unquoted, YAML would read these as a boolean or as null, and the parsed prefix would no longer
// equal the string.
test.each(['true', 'false', 'null'])('the prefix "%s" stays a text', (cssPrefix) => {
  expect(parse(renderProjectConfig(planProject(FOLDER, { cssPrefix }))).tokens).toEqual({ cssPrefix });
});
