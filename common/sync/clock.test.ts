/*
 * Checks that the clock moves forward on local edits and on news of other clocks, and that its
 * text form keeps the order and rejects malformed input.
 */
import { expect, test } from 'vitest';
import { compareHlc, decodeHlc, encodeHlc, localTick, receiveTick } from './clock.ts';

const at = (millis: number, counter: number, node = 'here') => ({ millis, counter, node });
const FULL = 0xffff;

test.each([
  [at(5, 3), 9, at(9, 0)],
  [at(5, 3), 5, at(5, 4)],
  [at(5, 3), 2, at(5, 4)],
  [at(5, FULL), 2, at(6, 0)],
])('an edit after %o at %i has the time %o', (local, now, edit) => {
  expect(localTick(local, now)).toEqual(edit);
});

// The result keeps the local node. Where both clocks share the latest millisecond, the higher
// counter leads: 3 and 7 give 8.
test.each([
  [at(5, 3), at(9, 7, 'there'), 6, at(9, 8)],
  [at(5, 3), at(5, 7, 'there'), 5, at(5, 8)],
  [at(5, 3), at(4, 7, 'there'), 5, at(5, 4)],
  [at(5, 3), at(4, 7, 'there'), 8, at(8, 0)],
  [at(5, 3), at(9, FULL, 'there'), 6, at(10, 0)],
])('a clock at %o that hears of %o at %i goes on from %o', (local, remote, now, next) => {
  expect(receiveTick(local, remote, now)).toEqual(next);
});

test('a time travels as text that sorts as the times do', () => {
  expect(encodeHlc(at(1700000000000, 7, 'r1'))).toBe('001700000000000:00007:r1');
  expect(decodeHlc('5:07:urn:uuid:1')).toEqual(at(5, 7, 'urn:uuid:1'));
  // In ascending order. Without padding, 10 would sort before 9 as text.
  const times = [at(0, 0, 'a'), at(0, 0, 'b'), at(0, 12, 'a'), at(9, 2), at(10, 1), at(1700000000000, 0)];
  expect(times.toReversed().sort(compareHlc)).toEqual(times);
  expect(times.toReversed().map(encodeHlc).sort()).toEqual(times.map(encodeHlc));
  // The last two have the right shape, but a counter above 65535 and a time beyond the safe
  // integers.
  for (const text of ['', '5:7', '5:7:', '1.5:7:a', ':7:a', '-5:7:a', '5:99999:a', '99999999999999999:1:a']) {
    expect(() => decodeHlc(text)).toThrow(`Malformed HLC: ${text}`);
  }
});
