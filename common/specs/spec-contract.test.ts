/*
 * Changes one piece of a spec and checks whether its contract without descriptions stays the same.
 * Rewording or dropping a description must not count; renaming a member must, even one that is
 * itself called "description".
 */
import { expect, test } from 'vitest';
import { isSameValue } from '../values/records.ts';
import { contractOf, withoutDescriptions } from './spec-contract.ts';

/**
 * Here `description` is the format's own key and also the name of a prop, of an item's property
 * and of a payload field: dropping it by name alone would lose real members.
 */
const SPEC = `name: Select
description: Chooses one
api:
  props:
    - name: description
      description: Stands below
    - name: options
      items:
        type: object
        properties:
          description: { type: string, description: Of one }
  events:
    - name: change
      description: Another is chosen
      payload: { description: { type: string, description: Of the new one } }
structure:
  regions: { list: { description: Holds them } }
keyboard: [{ key: Enter, action: Chooses, description: Ours }]
`;

test.each([
  [
    'a corrected word in each description of the format',
    /Chooses one|below|Of one|Another|Of the|Holds/g,
    'Other',
    true,
  ],
  ['a description that is gone', / {6}description: Stands below\n/, '', true],
  ['a property that was called "description"', 'name: description', 'name: hint', false],
  ['a field that was', 'description: { type: string, description: Of one', 'hint: { type: string', false],
  [
    "an event's field that was",
    'description: { type: string, description: Of the',
    'hint: { type: string, note: ',
    false,
  ],
  ['a description in another place', 'Ours', 'Theirs', false],
])('%s', (_, before, after, isSame) => {
  const [one, other] = [SPEC, SPEC.replace(before, after)].map((text) => withoutDescriptions(contractOf(text)));
  expect(isSameValue(one, other)).toBe(isSame);
});
