/*
 * Fills the stores that a run's options are drawn from, then checks the profile and the callbacks
 * that come out. The stores belong to their modules, so what the test sets early on still holds
 * later unless it is set again.
 */
import { expect, test } from 'vitest';
import { readYamlRecord } from '../../../common/text/yaml-record.ts';
import { gitState } from '../../git/git-state.ts';
import { platforms } from '../../workspace/platforms.ts';
import { project } from '../../workspace/project.ts';
import { settings } from '../../workspace/settings.ts';
import { studioOptions } from './studio-options.ts';

function profileOf(yaml: string) {
  platforms.set({ active: 'vue', conventionsText: yaml, conventions: readYamlRecord(yaml) });
  return studioOptions({}).platform;
}

test('a run knows what the platform declares, and does without what the project or the settings lack', () => {
  gitState.set({ active: true });
  // The quoted `"no"` is text and no boolean, so `cssValidation` comes out undefined instead of
  // false.
  const declared = `name: Acme Vue
framework: vue
agentRules: Be brief.
validation: { composition: true, css: "no" }
composition: { pattern: siblings }
features: { disabled: [scripts, git] }`;
  expect(profileOf(declared)).toMatchObject({
    yaml: declared,
    name: 'Acme Vue',
    framework: 'vue',
    agentRules: 'Be brief.',
    compositionValidation: true,
    cssValidation: undefined,
    compositionPattern: 'siblings',
    disabledFeatures: ['scripts', 'git'],
  });
  expect(studioOptions({}).onGitChanged).toBeDefined();

  gitState.set({ active: false });
  project.set({ hasTokens: false });
  settings.set({ visualTestingEnabled: false });
  // A lone word is no list, so `scripts` is dropped. The three disabled features come from the
  // stores alone, and the name falls back to the active platform's, `vue`.
  expect(profileOf('features: { disabled: scripts }')).toMatchObject({
    name: 'vue',
    framework: 'react',
    visualTesting: false,
    disabledFeatures: ['git', 'token-management', 'visual-testing'],
  });
  expect(studioOptions({}).onGitChanged).toBeUndefined();
});
