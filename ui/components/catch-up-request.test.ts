/*
 * These tests check what catchUpRequest tells the agent, both when the metadata holds the contract
 * that the component followed and when it doesn’t. One fixture serves both: its spec is an edited
 * copy of the one whose contract it recorded.
 */
import { expect, test } from 'vitest';
import type { RenderingSource } from '../../common/components/components.ts';
import { contractOf } from '../../common/specs/spec-contract.ts';
import { catchUpRequest } from './catch-up-request.ts';

const SPEC = `name: Button
intent: Starts an action.
api:
  props:
    - { name: size, type: string }
    - { name: tone, type: string, default: calm }
    - { name: icon, type: string }
keyboard:
  - { key: Enter, action: press }
`;
/**
 * Three edits set this spec apart from the recorded one: another intent, the prop icon replaced by
 * loading, and another default for tone.
 */
const BEHIND: RenderingSource = {
  name: 'Button',
  platform: 'vue',
  componentId: 'button',
  tsx: 'vue source',
  css: '',
  stories: '',
  spec: SPEC.replace('Starts', 'Begins').replace('icon', 'loading').replace('calm', 'loud'),
  template: '',
  schema: '',
  platformYaml: '',
  metadata: { followedSpec: { specHash: 'old', contract: contractOf(SPEC) } },
  files: [],
  packages: {},
};

test('the agent is told what has changed since, and shown a platform that has it', () => {
  const request = catchUpRequest(BEHIND, { ...BEHIND, platform: 'react', tsx: 'react source' });
  expect(request.match(/^(New|Gone|Changed|===).*/gm)).toEqual([
    '=== Changes in the spec ===',
    'Changed: api.props.tone',
    'Gone: api.props.icon',
    'New: api.props.loading',
    '=== Source Component (react) ===',
  ]);
  expect(request).toContain('react source');
  // The new intent alone is no change to report, and the source shown is the model’s, not that of
  // the component which is behind.
  expect(request).not.toMatch(/approved: true|Begins|vue source/);
});

test('where nobody knows what it followed, the whole spec goes along', () => {
  // A record without a contract counts the same as no record at all.
  for (const metadata of [null, { specHash: 'old' }]) {
    const request = catchUpRequest({ ...BEHIND, metadata }, null);
    expect(request).toContain(`=== Spec ===\n${BEHIND.spec}`);
  }
});
