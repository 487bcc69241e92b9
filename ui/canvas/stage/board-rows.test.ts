/*
 * Checks how a board gets its rows: from the stories or from the values of one arg, cut to the
 * number of cells that a board may hold. It also checks which args are offered as an axis. The
 * `board` helper fills in an empty request, so each case states only what it is about.
 */
import { expect, test } from 'vitest';
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import { standInStory as story } from '../frame/stand-in-story.ts';
import { BOARD_STATES, boardAxes, boardRows } from './board-rows.ts';

const stories = (count: number) => Array.from({ length: count }, (_, index) => story(`Story ${index}`));
const board = (request: Partial<Parameters<typeof boardRows>[0]>) =>
  boardRows({ stories: [], selected: null, args: {}, axis: null, states: [], ...request });

// The cap is 60 cells. Four states and the one at rest make five cells a row, so 60 / 5 = 12 rows
// fit and 8 of 20 are omitted. Without states a row is one cell, and 61 stories lose one.
test.each([
  { count: 20, states: BOARD_STATES, rows: 12, omitted: 8 },
  { count: 20, states: [], rows: 20, omitted: 0 },
  { count: 61, states: [], rows: 60, omitted: 1 },
])('a board of $count stories with $states.length state columns has $rows rows', ({ count, states, rows, omitted }) => {
  const made = board({ stories: stories(count), states });
  expect([made.rows.length, made.omitted, made.states]).toEqual([rows, omitted, states]);
});

test('an arg of the selected story makes the rows, over what was changed about it', () => {
  const selected = story('Primary', {
    args: { disabled: false, label: 'Save' },
    argTypes: { size: { options: ['s', 2] } },
  });
  const request = { stories: stories(3), selected, args: { label: 'New' } };
  expect(board({ ...request, axis: 'disabled' }).rows).toEqual([
    { storyId: selected.id, label: 'disabled: false', args: { label: 'New', disabled: false }, canDisable: true },
    { storyId: selected.id, label: 'disabled: true', args: { label: 'New', disabled: true }, canDisable: true },
  ]);
  expect(board({ ...request, axis: 'size' }).rows.map(({ label }) => label)).toEqual(['size: s', 'size: 2']);
  // It has no values to lay out.
  expect(board({ ...request, axis: 'label' }).rows).toHaveLength(3);
});

/**
 * `open` counts for its boolean value and `wide` for its control. `label` has no options, `one`
 * has a single one, `icon` is a slot and `onPress` is unsupported, so those four drop out.
 */
const ARGS: Partial<CanvasStoryEntry> = {
  args: { open: true, label: 'x', one: 'a' },
  argTypes: {
    wide: { control: { type: 'boolean' } },
    tone: { options: ['a', 'b'] },
    one: { options: ['a'] },
    icon: { options: ['x', 'y'] },
    onPress: { options: ['x', 'y'] },
  },
  slots: { icon: { component: null, label: 'svg', props: {}, fixedProps: [] } },
  unsupportedArgs: ['onPress'],
};

test.each([
  ['those with several values that a message can carry', story('A', ARGS), ['open', 'tone', 'wide']],
  ['none where args change nothing', story('A', { ...ARGS, argsLive: false }), []],
  ['none without a story', null, []],
])('the axes of a board are %s', (_, selected, axes) => {
  expect(boardAxes(selected)).toEqual(axes);
});
