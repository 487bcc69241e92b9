/*
 * Checks that the YAML examples in two schema texts pass validation as mappings.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { validateYaml } from '../../../common/text/yaml-validation.ts';
import { COMPONENT_SPEC_SCHEMA } from './component-spec-schema.ts';

test.for([
  ['what the agent reads', COMPONENT_SPEC_SCHEMA, 1],
  ['what every project holds', readFileSync('templates/specs/SCHEMA.md', 'utf8'), 13],
] as const)('a spec written after the examples may be saved: %s', ([, text, count]) => {
  const examples = Array.from(text.matchAll(/```yaml\n(.*?)```/gs), ([, yaml]) => yaml as string);
  // Without the exact count, a pattern that matches nothing would pass, since no examples give no
  // errors.
  expect(examples.length).toBe(count);
  expect(examples.flatMap((yaml) => validateYaml(yaml, { requireMapping: true }))).toEqual([]);
});
