/*
 * Runs YAML texts through applyCloudProjectLink and compares the whole result, so that the spacing
 * and comments around the link count as much as the id.
 */
import { expect, test } from 'vitest';
import { applyCloudProjectLink } from './project-link.ts';

const UUID = '0f8fad5b-d9cb-469f-a165-70867728950e';

test.each([
  ['', `cloud:\n  project: ${UUID}\n`],
  ['tokens: {}', `tokens: {}\n\ncloud:\n  project: ${UUID}\n`],
  ['cloud:\n  # of the team\n  project: old # why\nx:  1\n', `cloud:\n  # of the team\n  project: ${UUID}\nx:  1\n`],
  ['cloud:\n    region: eu\n', `cloud:\n    project: ${UUID}\n    region: eu\n`],
  // Where the key stands further down, or the block on one line.
  ['cloud:\n\n# note\n  project: old\n', `cloud:\n\n# note\n  project: ${UUID}\n`],
  ['cloud: {region: eu} # ours\n', `cloud: {region: eu, project: ${UUID}} # ours\n`],
  [`cloud: { project: ${UUID.toUpperCase()} }`, `cloud: { project: ${UUID.toUpperCase()} }`],
])('the link is put into %j', (before, after) => {
  // In the last row the id stands there already in upper case; reading lowers it, so the text
  // comes back as it was.
  expect(applyCloudProjectLink(before, UUID)).toBe(after);
});
